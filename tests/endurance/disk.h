#pragma once

#include <filesystem>
#include <string>

// A small disk of its own in place of a folder. Only root can have one, and where there are loop devices. Nobody else
// sees it, and it goes when this process ends.
class Disk {
public:
    Disk(const std::filesystem::path &folder, const std::string &type); // "ext4", "btrfs" or "xfs"
    ~Disk();
    bool is_there() const { return mounted; }

    void lose_power();             // whatever has not yet reached the disk is gone
    void leave_free(size_t bytes); // fills the rest

private:
    const std::string names; // for the shell
    const bool mounted;

    bool run(const std::string &commands) const;
};
