#include "tests/endurance/disk.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <sched.h>
#include <sys/mount.h>

static bool has_own_mounts() {
    return unshare(CLONE_NEWNS) == 0 && mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

Disk::Disk(const std::filesystem::path &folder, const std::string &type)
    : names("folder=" + folder.string() + " disk=" + folder.string() + ".disk type=" + type + "\n" +
            "attach() { mount -o loop$([ $type = xfs ] || echo ,commit=1) $disk $folder; }\n"),
      mounted(has_own_mounts() && run("truncate -s 300M $disk && mkfs.$type -q $disk >/dev/null && attach")) {}

Disk::~Disk() {
    if (mounted) run("umount $folder");
}

bool Disk::run(const std::string &commands) const { return std::system((names + commands).c_str()) == 0; }

void Disk::lose_power() {
    // The copy counts if nothing was written meanwhile.
    EXPECT_TRUE(
        run("until [ \"$now\" = \"$(stat -c %y $disk)\" ]; do now=$(stat -c %y $disk); cp $disk $disk.now; done\n"
            "umount $folder && mv $disk.now $disk && attach"));
}

void Disk::leave_free(size_t bytes) {
    EXPECT_TRUE(run("for piece in 1M 1K; do dd if=/dev/zero bs=$piece status=none 2>/dev/null; done >>$folder/rest\n"
                    "truncate -s -" +
                    std::to_string(bytes) + " $folder/rest && sync -f $folder"));
}
