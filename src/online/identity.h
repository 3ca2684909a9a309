// Who the player is on this device: for each server an id, and the key that it issued for it. The
// key is a credential: the file is readable by its owner only, and no log or text ever shows it.
#pragma once

#include <string>
#include <string_view>

namespace kelbrin {

class CommandLine;
class SettingsFile;

class Identity {
 public:
  // Reads what the identity file has for this server, or makes and writes a new id. With
  // "--net-id=" that id is used, and nothing is written before a key comes.
  explicit Identity(const CommandLine& line);

  const std::string& id() const { return id_; }
  const std::string& key() const { return key_; }

  // Of an account that was signed in by name.
  void take_id(std::string id);
  // The server knows the player: by the held key, or from now on by this one.
  void keep_key(const std::string& key);
  // It does not: he signs in or up as somebody else, and the file keeps what it has.
  void set_aside();
  // A fresh id without a key; the file follows only when the old account is to be forgotten.
  void start_anew(bool forget);

 private:
  std::string path() const;
  std::string section_in(const SettingsFile& file, std::string_view held) const;
  void save(std::string_view held);

  std::string id_, key_;
  std::string server_;    // "host:port"
  bool claimed_ = false;  // the file says that the identity is this server's
  bool named_ = false;    // by the command line: the file carries the id's name
};

}  // namespace kelbrin
