// ZIP archives by libzip.
#include "core/zip.h"

#include <memory>

#include <sys/stat.h>
#include <zip.h>

#include "core/files.h"

namespace kelbrin {

Failure read_zip(std::string_view archive,
                 const std::function<Failure(std::string_view, std::string_view)>& visit,
                 ZipLimits limits) {
  if (archive.empty()) return "not an archive: no bytes";
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* source = zip_source_buffer_create(archive.data(), archive.size(), 0, &error);
  zip_t* opened = source ? zip_open_from_source(source, ZIP_RDONLY, &error) : nullptr;
  if (!opened) {
    if (source) zip_source_free(source);
    const std::string reason = zip_error_strerror(&error);
    zip_error_fini(&error);
    return "not an archive: " + reason;
  }
  const std::unique_ptr<zip_t, decltype(&zip_discard)> zip(opened, &zip_discard);

  const zip_int64_t count = zip_get_num_entries(zip.get(), 0);
  if (count > limits.entries) return "too many files in the archive";
  int64_t left = limits.unpacked_bytes;
  std::string bytes;
  for (zip_int64_t i = 0; i < count; ++i) {
    const auto index = static_cast<zip_uint64_t>(i);
    zip_stat_t info;
    if (zip_stat_index(zip.get(), index, 0, &info) != 0 || !info.name) return "damaged archive";
    const std::string_view name = info.name;
    if (name.ends_with('/') && is_safe_path(name.substr(0, name.size() - 1))) continue;  // a folder
    if (!is_safe_path(name)) {
      if (limits.skip_unsafe) continue;
      return "unsafe name in the archive";
    }
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    if (zip_file_get_external_attributes(zip.get(), index, 0, &system, &attributes) == 0 &&
        system == ZIP_OPSYS_UNIX) {
      const mode_t kind = (attributes >> 16) & S_IFMT;
      if (kind != 0 && kind != S_IFREG) {
        if (limits.skip_unsafe) continue;
        return "the archive holds something else than plain files";
      }
    }
    // The written size may lie, so it is only trusted as a limit.
    if (info.size > static_cast<zip_uint64_t>(left)) return "the archive is too large";
    bytes.resize(info.size);
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(
        zip_fopen_index(zip.get(), index, 0), &zip_fclose);
    if (!file) return "damaged archive";
    const zip_int64_t got = zip_fread(file.get(), bytes.data(), info.size);
    char more;
    if (got != static_cast<zip_int64_t>(info.size) || zip_fread(file.get(), &more, 1) != 0) {
      return "damaged archive";
    }
    left -= got;
    if (Failure stopped = visit(name, bytes)) return stopped;
  }
  return {};
}

}  // namespace kelbrin
