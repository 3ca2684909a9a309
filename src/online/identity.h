// Who the player is on this device: an id, and the key that the server issued for it. The key is a
// credential: the file is readable by its owner only, and no log or text ever shows it.
#pragma once

#include <string>

namespace kelbrin {

class CommandLine;

class Identity {
 public:
  // Reads the identity file, or makes and writes a new id. With "--net-id=" that id is used, and
  // nothing is written before a key comes.
  explicit Identity(const CommandLine& line);

  const std::string& id() const { return id_; }
  const std::string& key() const { return key_; }

  // Of an account that was signed in by name.
  void take_id(std::string id);
  // An empty key and the held one change nothing.
  void keep_key(const std::string& key);
  // A fresh id without a key; the file follows only when the old account is to be forgotten.
  void start_anew(bool forget);

 private:
  std::string path() const;
  void save(const std::string& key) const;

  std::string id_, key_;
  bool named_ = false;  // by the command line: the file carries the id's name
};

}  // namespace kelbrin
