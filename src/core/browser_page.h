// What the web page around the program does for it (web/page_library.js). Only the browser's halves
// of files, name_web.cpp, know of it. Links and pictures are numbers; what arrives waits in queues
// until it is taken.
#pragma once

#include <optional>
#include <string>
#include <string_view>

extern "C" {
int page_open_socket(const char* url);
int page_open_peer();
int page_open_request(const char* method, const char* url, const char* headers, const void* body,
                      int bytes, double seconds, double most_bytes);
int page_link_state(int link);   // 0 connecting or under way, 1 open, 2 closed or done
int page_link_status(int link);  // of a request: the server's answer, 0 without one
double page_link_received(int link);
double page_link_unsent(int link);
int page_link_waiting(int link, int queue);  // bytes of the oldest message, -1 without one
void page_link_take(int link, int queue, void* into);
void page_link_send(int link, int queue, const void* bytes, int count, int binary);
void page_close_link(int link);
// Writes "https://host:port" and answers its length.
int page_origin(char* into, int room);

// Is this packaged file here? If not, the page fetches it now.
int page_has_file(const char* path);
double page_fetched();  // bytes of packaged files that have come one by one
// 1: from now on only for files that the game asks for; -1 takes that back.
void page_keep_network(int change);

// Packaged pictures, decoded beside the program. The size is known before the file has come; a
// width above 0 asks for another one.
int page_picture_size(const char* path, int* width_and_height);  // 0 for anything else
int page_open_picture(const char* path, int width, int height);
int page_picture_comes(int picture);  // 0: it is decoded, or cannot be
// Fills the first level of the texture in use, premultiplied; 0 when there is nothing to show.
int page_send_picture(int picture);
void page_close_picture(int picture);

// Letters that no packaged font has, by the browser's own: where such a text lies around its origin
// at that size (left, top, width, height, then its advance), and its coverage, a byte a pixel.
void page_measure_letters(const char* text, double size, double outline, float* place);
void page_draw_letters(const char* text, double size, double outline, unsigned char* into);

// The on-screen keyboard, where the device has one. What it makes of the text comes back by
// kelbrin_edited.
int page_has_keyboard();
void page_show_keyboard(int kind, int most_letters);
void page_set_edited(const char* text, int from, int to);  // with the selection, in characters
void page_hide_keyboard();
void page_copy(const char* text);
// What notches and rounded corners take: shares of the page's width and height.
void page_taken_edges(float* left_top_right_bottom);
void page_show_pointer(int shape);  // arrow, hand, text
int page_has_mouse();               // is the device's main pointer a fine one?
void page_vibrate(int milliseconds);

// Plays what kelbrin_mix answers, from the first touch on and while the page is seen.
int page_open_sound(int samples_a_second);
void page_close_sound();
}

namespace kelbrin {

class PageLink {
 public:
  enum Queue { MESSAGES, FAST, SIGNALS };
  explicit PageLink(int number) : number_(number) {}
  PageLink(const PageLink&) = delete;
  PageLink& operator=(const PageLink&) = delete;
  ~PageLink() { page_close_link(number_); }

  int number() const { return number_; }
  int state() const { return page_link_state(number_); }
  std::optional<std::string> next(Queue queue = MESSAGES) {
    const int size = page_link_waiting(number_, queue);
    if (size < 0) return std::nullopt;
    std::string message(static_cast<size_t>(size), '\0');
    page_link_take(number_, queue, message.data());
    return message;
  }
  void send(std::string_view bytes, Queue queue = MESSAGES, bool binary = false) {
    page_link_send(number_, queue, bytes.data(), static_cast<int>(bytes.size()), binary);
  }

 private:
  int number_;
};

}  // namespace kelbrin
