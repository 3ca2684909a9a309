// Letters that the packaged fonts lack, as the system or the browser draws them: players write in
// Chinese, Japanese, Korean … too. Nothing is looked for before such a letter is to be shown.
#pragma once

namespace kelbrin {

class FontFace;

namespace SystemLetters {

// Null while a font is looked for, and where there is none. The search goes on beside the frames.
const FontFace* face_for(char32_t character);
// How many fonts have been found; asked once a frame.
int found();

}  // namespace SystemLetters

}  // namespace kelbrin
