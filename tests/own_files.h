// A user's folder for one test alone, gone afterwards.
#pragma once

#include <string>

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/side_files.h"

namespace kelbrin {

class OwnFiles {
 public:
  OwnFiles() { set_file_roots(TEST_ASSETS, path_); }
  OwnFiles(const OwnFiles&) = delete;
  ~OwnFiles() {
    SideFiles::finish();
    const Failure failure = Folder("/tmp").remove_tree(path_.substr(5));
    EXPECT_FALSE(failure) << failure.reason();
  }

 private:
  const std::string path_ = [] {
    char name[] = "/tmp/kelbrin-test-XXXXXX";
    return std::string(mkdtemp(name));
  }();
};

}  // namespace kelbrin
