# Shared by the tools that photograph the game; they source it, standing in the repository's root.
# Needs a build (./play --build-only, or PRESET=debug after ./test).
program=${PROGRAM:-build/${PRESET:-release}/engine/sowbrook}
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

# play PROJECT OPTIONS… -- SWITCHES…: one run without a window, with a data folder of its own
play() {
  XDG_DATA_HOME=$(mktemp -d -p "$work") timeout 600 "$program" --path "$1" --offscreen --fixed-fps 30 "${@:2}"
}

# project_with_shaders_of COMMIT FOLDER: today's project, but for the shaders. Those that the commit doesn't have yet
# stay, with today's includes.
project_with_shaders_of() {
  local commit=$1 folder=$2 file
  mkdir -p "$folder/shaders"
  for file in project/*; do [[ $file == project/shaders ]] || ln -s "$PWD/$file" "$folder/"; done
  cp -r project/shaders "$folder/shaders/today"
  sed -i 's#res://shaders/#&today/#' "$folder"/shaders/today/*
  cp "$folder"/shaders/today/*.gdshader "$folder/shaders/"
  git archive "$commit:project/shaders" | tar -x -C "$folder/shaders"
}
