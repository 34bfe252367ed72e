import { wording } from "./wording.ts";

/** What can't be had of the program's window. */
export const WINDOW_REASONS = {
  /** `what` of it was asked for. */
  window_closed: wording<{ what?: string }>({
    ai: ({ what }) =>
      what
        ? `The Zuvara window is closed, so its ${what} cannot be reached. Open the window and try again.`
        : "The Zuvara window is closed. Open it and try again.",
    id: "Jendela Zuvara tertutup. Buka jendelanya, lalu coba lagi.",
    en: "The Zuvara window is closed. Open it and try again.",
  }),
  window_silent: wording<{ what: string }>({
    ai: ({ what }) => `the app window did not answer the request for its ${what} in time; try again`,
    id: "Jendela Zuvara tidak menjawab tepat waktu. Coba lagi.",
    en: "The Zuvara window didn't answer in time. Try again.",
  }),
  window_out_of_sight: wording({
    ai: "The Zuvara window is minimized or hidden, so there is nothing to capture. Ask the user to show the window.",
    id: "Jendela Zuvara diperkecil atau tersembunyi, jadi gambarnya tidak bisa diambil. Tampilkan jendelanya dulu.",
    en: "The Zuvara window is minimized or hidden, so no picture can be taken. Show the window first.",
  }),
  empty_picture: wording({
    ai: "the window gave an empty picture (it may be covered or off screen); try again",
    id: "Gambar jendela kosong: mungkin tertutup jendela lain atau di luar layar. Coba lagi.",
    en: "The window's picture is empty: it may be covered or off screen. Try again.",
  }),
};
