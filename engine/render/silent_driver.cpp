#include <engine/render/silent_driver.h>

#include <epoxy/gl.h>

#include <algorithm>

namespace engine {

template <typename R, typename... A> void SilentDriver::silence(R (*&function)(A...)) {
    undo.push_back([&function, real = function] { function = real; });
    function = [](A...) -> R { return R(); };
}

SilentDriver::SilentDriver() {
    // state
    silence(glActiveTexture), silence(glBlendEquation), silence(glBlendFuncSeparate), silence(glClearColor);
    silence(glClearDepth), silence(glCullFace), silence(glDepthFunc), silence(glDepthMask), silence(glDisable);
    silence(glEnable), silence(glFrontFace), silence(glPixelStorei), silence(glPolygonOffset), silence(glScissor);
    silence(glViewport);
    // bindings
    silence(glBindBuffer), silence(glBindBufferBase), silence(glBindFramebuffer), silence(glBindSampler);
    silence(glBindTexture), silence(glBindVertexArray), silence(glUseProgram), silence(glVertexAttribIPointer);
    silence(glVertexAttribPointer);
    // data
    silence(glBufferData), silence(glBufferSubData), silence(glTexBuffer), silence(glTexSubImage2D);
    silence(glUniform1f), silence(glUniform1i), silence(glUniform2f), silence(glUniform4fv),
        silence(glUniformMatrix4fv);
    // drawing
    silence(glBlitFramebuffer), silence(glClear), silence(glDrawArrays), silence(glDrawArraysInstanced);
    silence(glDrawArraysInstancedBaseInstance), silence(glDrawElements), silence(glDrawElementsInstanced);
    silence(glDrawElementsInstancedBaseInstance);
}

static GLuint last_name = 0;

void SilentDriver::stand_in_for_all() {
    glGenBuffers = glGenFramebuffers = glGenQueries = glGenRenderbuffers = glGenSamplers = glGenTextures =
        glGenVertexArrays =
            [](GLsizei count, GLuint *names) { std::generate_n(names, count, [] { return ++last_name; }); };
    glCreateProgram = [] { return ++last_name; };
    glCreateShader = [](GLenum) { return ++last_name; };
    glGetProgramiv = glGetShaderiv = [](GLuint, GLenum, GLint *answer) { *answer = GL_TRUE; };
    glCheckFramebufferStatus = [](GLenum) -> GLenum { return GL_FRAMEBUFFER_COMPLETE; };
    // other queries
    silence(glGetIntegerv), silence(glGetQueryObjectuiv), silence(glGetString), silence(glGetUniformBlockIndex);
    silence(glGetUniformLocation), silence(glReadPixels), silence(glBeginQuery), silence(glEndQuery);
    // creating
    silence(glAttachShader), silence(glCompileShader), silence(glLinkProgram), silence(glShaderSource);
    silence(glUniformBlockBinding), silence(glBindRenderbuffer), silence(glDrawBuffer), silence(glReadBuffer);
    silence(glFramebufferRenderbuffer), silence(glFramebufferTexture2D), silence(glRenderbufferStorageMultisample);
    silence(glSamplerParameterf), silence(glSamplerParameteri), silence(glTexImage2D), silence(glTexParameteri);
    silence(glTexParameteriv), silence(glEnableVertexAttribArray), silence(glVertexAttribDivisor);
    // deleting
    silence(glDeleteBuffers), silence(glDeleteFramebuffers), silence(glDeleteProgram), silence(glDeleteQueries);
    silence(glDeleteRenderbuffers), silence(glDeleteSamplers), silence(glDeleteShader), silence(glDeleteTextures);
    silence(glDeleteVertexArrays);
}

SilentDriver::~SilentDriver() {
    for (const auto &step : undo) step();
}

} // namespace engine
