#include <engine/render/silent_driver.h>

#include <epoxy/gl.h>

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

SilentDriver::~SilentDriver() {
    for (const auto &step : undo) step();
}

} // namespace engine
