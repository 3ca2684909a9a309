// Files, records, archives: what comes from outside must never do harm.
#include "core/files.h"

#include <csignal>

#include <gtest/gtest.h>
#include <pwd.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zip.h>

#include "core/digest.h"
#include "core/record_file.h"
#include "core/zip.h"

namespace kelbrin {
namespace {

// Tests file access, the data folder, path rules, packed records, zip reading and digests, mostly
// by giving them input that must be refused. Tests of the disk get a fresh folder under /tmp,
// which the destructor removes through the same remove_tree() that is tested here. The others need
// no disk and stand alone. Failure and empty optional results are the expected answers to bad
// input, so many checks demand a failure.
class FilesTest : public testing::Test {
 protected:
  FilesTest() {
    // mkdtemp() writes the final name over the X's, so this must be an array that can be changed.
    char name[] = "/tmp/kelbrin-files-XXXXXX";
    root = mkdtemp(name);
  }
  // The first five characters, "/tmp/", are cut off because paths are relative to the Folder.
  ~FilesTest() override { EXPECT_FALSE(Folder("/tmp").remove_tree(root.substr(5))); }
  std::string root;
};

TEST_F(FilesTest, safe_replace_keeps_the_old_file_on_a_full_disk) {
  const Folder folder(root);
  ASSERT_FALSE(folder.write("deep/save.json", "old"));
  // A limit on file sizes fails the write just as a full disk does.
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // The hard limit stays as it was; an ordinary process could not raise it again afterwards.
  const rlimit small{1000, before.rlim_max};
  // By default this signal ends the process. Ignored, it lets the write return its error.
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const Failure error = folder.write("deep/save.json", std::string(100000, 'x'));
  // The limit holds for the whole process, so it is lifted before anything else is written.
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(error.reason(), "File too large");
  EXPECT_EQ(folder.read("deep/save.json").value_or(""), "old");
  EXPECT_EQ(folder.list("deep").size(), 1u) << "no temporary file is left";
}

TEST_F(FilesTest, missing_places_answer_with_reasons) {
  const Folder folder(root);
  EXPECT_FALSE(folder.read("none"));
  EXPECT_FALSE(folder.read(""));  // a folder is no file
  EXPECT_TRUE(folder.list("none").empty());
  ASSERT_FALSE(folder.write("file", "x"));
  // A plain file stands where a folder would be needed, so this is a failure; removing something
  // absent, below, is none.
  EXPECT_TRUE(folder.write("file/inner", "x"));
  EXPECT_FALSE(folder.remove("none"));
}

TEST_F(FilesTest, private_files_are_for_the_owner_only) {
  const Folder folder(root);
  ASSERT_FALSE(folder.write_private("key", "secret"));
  struct stat info{};
  ASSERT_EQ(stat((root + "/key").c_str(), &info), 0);
  // The mask leaves the permission bits and drops the file type.
  EXPECT_EQ(info.st_mode & 0777, 0600u);
}

TEST_F(FilesTest, services_without_a_home_keep_their_world) {
  const passwd* user = getpwuid(getuid());
  if (!user) GTEST_SKIP() << "the system does not know this user";
  const std::string place = "/.local/share/kelbrin", own = user->pw_dir + place;
  const auto expect = [&](const char* home, const std::string& folder) {
    // Runs in the child process of EXPECT_EXIT, so the changed environment and working folder do
    // not reach other tests. The answer goes to stderr, which is what the macro compares.
    const auto answer = [&] {
      unsetenv("XDG_DATA_HOME");
      home ? setenv("HOME", home, 1) : unsetenv("HOME");
      std::fputs(chdir(root.c_str()) == 0 ? own_data_folder().c_str() : "", stderr);
      _exit(0);
    };
    EXPECT_EXIT(answer(), testing::ExitedWithCode(0), "^" + folder + "$");
  };
  expect("/home/boar", "/home/boar" + place);
  expect("", own);
  expect(nullptr, own);
  // An empty folder below the working directory does not count; once it holds server.sqlite it is
  // chosen, but a set HOME still goes first.
  ASSERT_FALSE(Folder(root + place).make_folder(""));
  expect(nullptr, own);
  ASSERT_FALSE(Folder(root + place).write("server.sqlite", "a world"));
  expect(nullptr, root + place);
  expect("/home/boar", "/home/boar" + place);
}

TEST_F(FilesTest, removing_a_tree_never_leaves_it_or_follows_links) {
  const Folder folder(root);
  ASSERT_FALSE(folder.write("keep/file", "x"));
  ASSERT_FALSE(folder.write("gone/inner/file", "x"));
  ASSERT_EQ(symlink((root + "/keep").c_str(), (root + "/gone/link").c_str()), 0);
  // The path would end inside the root and is refused all the same for its "..". The empty path
  // would mean the root itself.
  EXPECT_TRUE(folder.remove_tree("gone/../keep"));
  EXPECT_TRUE(folder.remove_tree(""));
  // The link inside goes with the tree, and the folder it points to must stay.
  EXPECT_FALSE(folder.remove_tree("gone"));
  EXPECT_FALSE(folder.exists("gone"));
  EXPECT_TRUE(folder.exists("keep/file"));
}

TEST(Paths, only_plain_relative_names_are_safe) {
  // Dots are harmless as part of a longer name; a part that is just "." or ".." is refused below,
  // and so is an empty part.
  for (const char* path : {"a", "a/b.png", "..a/b..", "привет/x"})
    EXPECT_TRUE(is_safe_path(path)) << path;
  for (const char* path :
       {"", "/a", "../a", "a/..", "a/../b", "a\\b", "c:x", "a\nb", "a//b", "a/", "./a"}) {
    EXPECT_FALSE(is_safe_path(path)) << path;
  }
}

TEST(RecordFile, damage_reads_as_none) {
  // The length is given because the text begins with a zero byte, at which a plain C string would
  // end.
  const View<> record{{"cells", std::string("\0\1\2", 3)},
                      {"list", List{1, 2.5, true, nullptr}},
                      {"in", Dict{{"x", "y"}}}};
  for (const bool compressed : {false, true}) {
    const std::string bytes = pack_record(record, 3, compressed);
    const auto back = unpack_record(bytes, 3);
    ASSERT_TRUE(back);
    EXPECT_EQ(*back, record);
    EXPECT_FALSE(unpack_record(bytes, 4)) << "another version";
    // Flips one bit in each byte in turn and also cuts the record at each length, from nothing to
    // one byte short.
    for (size_t i = 0; i < bytes.size(); ++i) {
      std::string damaged = bytes;
      damaged[i] ^= 0x10;
      EXPECT_FALSE(unpack_record(damaged, 3)) << i;
      EXPECT_FALSE(unpack_record(bytes.substr(0, i), 3)) << i;
    }
  }
}

std::string make_zip(std::initializer_list<std::pair<const char*, std::string>> files) {
  zip_error_t error;
  zip_source_t* source = zip_source_buffer_create(nullptr, 0, 0, &error);
  zip_source_keep(source);
  zip_t* zip = zip_open_from_source(source, ZIP_CREATE | ZIP_TRUNCATE, &error);
  for (const auto& [name, bytes] : files) {
    zip_file_add(zip, name, zip_source_buffer(zip, bytes.data(), bytes.size(), 0), 0);
  }
  zip_close(zip);
  zip_source_open(source);
  zip_stat_t info;
  // The size is known only after closing, when the archive has been written into the source.
  zip_source_stat(source, &info);
  std::string archive(info.size, '\0');
  zip_source_read(source, archive.data(), archive.size());
  zip_source_close(source);
  zip_source_free(source);
  return archive;
}

TEST(Zip, reads_in_order_and_refuses_hostile_archives) {
  std::string seen;
  const auto visit = [&](std::string_view name, std::string_view bytes) {
    seen += std::string(name) + "=" + std::string(bytes) + ";";
    return Failure();
  };
  const std::string good = make_zip({{"module.json", "{}"}, {"b/a.png", "xyz"}});
  EXPECT_FALSE(read_zip(good, visit));
  EXPECT_EQ(seen, "module.json={};b/a.png=xyz;");

  const auto ignore = [](std::string_view, std::string_view) { return Failure(); };
  // The unwanted name is the sole entry here, and the whole read fails.
  EXPECT_TRUE(read_zip(make_zip({{"../evil", "x"}}), ignore));
  EXPECT_TRUE(read_zip(make_zip({{"/etc/evil", "x"}}), ignore));
  // The x's pack into far fewer bytes than 4000, so it is the unpacked size of 5000 that breaks
  // the limit.
  EXPECT_TRUE(read_zip(make_zip({{"big", std::string(5000, 'x')}}), ignore,
                       {.entries = 10, .unpacked_bytes = 4000}));
  EXPECT_TRUE(read_zip("no archive at all", ignore));
  EXPECT_TRUE(read_zip("", ignore));
  // A zip keeps its directory at the end, so the first half has lost it.
  std::string cut = good.substr(0, good.size() / 2);
  EXPECT_TRUE(read_zip(cut, ignore));
}

TEST(Digest, known_texts) {
  EXPECT_EQ(sha256("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  // Line ends of both kinds give the same digest, so a text keeps its digest across systems.
  EXPECT_EQ(md5_of_text("a\r\nbc"), md5_of_text("a\nbc"));
  EXPECT_EQ(md5_of_text(""), "d41d8cd98f00b204e9800998ecf8427e");
}

}  // namespace
}  // namespace kelbrin
