/* Drawn as lines on a grid of 24 units. */
export const circle = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;
/**
 * Traces a rounded rectangle clockwise from just right of its top left corner. `x` and `y` are the
 * outer corner, and the radius is taken out of the sides, so width and height must be at least 2 *
 * r or the straight parts run backwards. Starting with an absolute M lets the result be joined to
 * other paths in any order.
 */
export const box = (x: number, y: number, width: number, height: number, r = 1.5) => {
  // A quarter circle relative to where the pen stands. `dx` and `dy` are signs, 1 or -1, for the
  // direction in which the corner ends: (1, 1) goes right and down, which is the top right corner.
  // The sweep flag 1 bulges it outwards only while the outline runs clockwise.
  const corner = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx * r} ${dy * r}`;
  // Lengths of the straight parts between the corners: box(4, 4, 6.5, 9) with the default radius
  // of 1.5 leaves 3.5 across and 6 down, and its path starts at 5.5, 4.
  const [w, h] = [width - 2 * r, height - 2 * r];
  return `M${x + r} ${y}h${w}${corner(1, 1)}v${h}${corner(-1, 1)}h${-w}${corner(-1, -1)}v${-h}${corner(1, -1)}z`;
};
/**
 * A line of almost no length. It shows as a round dot only because LineIcon draws with round caps,
 * and so it is as wide as the stroke, 1.75 units; with flat caps it would all but vanish.
 */
const dot = (x: number, y: number) => `M${x} ${y}h.01`;

/**
 * The hook ends at 12, 13.7 and the dot sits 3 units below it, which leaves a gap between the two
 * once the stroke has its width.
 */
const QUESTION = `${circle(12, 12, 8.5)}M9.7 9.7a2.4 2.4 0 0 1 4.7.6c0 1.6-2.4 1.8-2.4 3.4${dot(12, 16.7)}`;
/**
 * The closing z draws the slanted edge from 18.5, 8.5 back to 13.5, 3.5; the second part adds the
 * fold between the same two points. Move one and the other has to follow. Icons built on it put
 * their own lines below the fold, which ends at 8.5.
 */
const PAGE = "M13.5 3.5h-6a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2h9a2 2 0 0 0 2-2V8.5zM13.5 3.5v5h5";
/**
 * Shared by several entries, of which "eye-off" only adds a stroke across it, so a change here
 * shows in all of them.
 */
const EYE = `M3 12s3.3-6 9-6 9 6 9 6-3.3 6-9 6-9-6-9-6z${circle(12, 12, 2.6)}`;
/**
 * Spans 3.5 to 20.5 across and 4.5 to 19.5 down. Entries that divide it draw lines from edge to
 * edge with these numbers written out, as `M14.5 4.5v15` does, so a new size here needs new lines
 * there.
 */
const APP_WINDOW = box(3.5, 4.5, 17, 15, 2);

/**
 * Each value is the whole `d` of a single path, so an icon has one colour and one stroke width
 * throughout. The parts can be strung together because each begins with an absolute M and doesn't
 * depend on where the last one ended. The stroke reaches 0.875 units beyond the coordinates, so
 * shapes need that much room to the edge of the grid. In the first entry the boxes end at 10.5 and
 * start again at 13.5, a gap of 3 that the stroke narrows to 1.25.
 */
export const ICONS = {
  ringkasan: box(4, 4, 6.5, 9) + box(4, 16, 6.5, 4) + box(13.5, 4, 6.5, 4) + box(13.5, 11, 6.5, 9),
  pasar: `M8 4v4M8 16v4M16 3v3.5M16 13.5V19${box(5.5, 8, 5, 8, 1)}${box(13.5, 6.5, 5, 7, 1)}`,
  kalender: `${box(4, 5.5, 16, 14.5, 2)}M4 10h16M8 3.5v4M16 3.5v4${dot(8, 13.3)}${dot(12, 13.3)}${dot(16, 13.3)}${dot(8, 16.6)}${dot(12, 16.6)}`,
  order:
    "M4 8.5A1.5 1.5 0 0 1 5.5 7h13A1.5 1.5 0 0 1 20 8.5v1.7a1.8 1.8 0 0 0 0 3.6v1.7a1.5 1.5 0 0 1-1.5 1.5h-13A1.5 1.5 0 0 1 4 15.5v-1.7a1.8 1.8 0 0 0 0-3.6zM12 9.8v4.4M9.8 12h4.4",
  alert: "M6.5 10.5a5.5 5.5 0 0 1 11 0c0 4.4 2 6 2 6h-15s2-1.6 2-6M10.2 19.5a2.1 2.1 0 0 0 3.6 0",
  otomasi: "M4 5v4.5h4.5M20 19v-4.5h-4.5M18.6 9.5A7 7 0 0 0 6.6 7L4 9.5M20 14.5L17.4 17a7 7 0 0 1-12-2.5",
  jurnal: `${box(6.5, 3.5, 13, 17, 2)}M4.5 8h4M4.5 12h4M4.5 16h4M12 8h4M12 11.5h4`,
  report: `${PAGE}M9 13h6M9 16.5h6`,
  analisa:
    "M5.5 4.5h13a2 2 0 0 1 2 2V15a2 2 0 0 1-2 2H11l-4.5 3.5V17h-1a2 2 0 0 1-2-2V6.5a2 2 0 0 1 2-2zM7.5 13l3-3 2.5 2 3.5-4",
  analytic: `M4 20h16${box(5, 12, 3, 5, 0.8)}${box(10.5, 5, 3, 12, 0.8)}${box(16, 8.5, 3, 8.5, 0.8)}`,
  bantuan: QUESTION,
  pengaturan: `M4 7h8M16 7h4M4 12h3M11 12h9M4 17h9M17 17h3${circle(14, 7, 2)}${circle(9, 12, 2)}${circle(15, 17, 2)}`,
  toolbox: `${box(3.5, 5, 17, 14, 2)}M3.5 9.8h17M3.5 14.4h17M9.5 9.8V19`,
  terminal: `${APP_WINDOW}M7.5 9.5l3 2.7-3 2.7M12.5 15.2h4`,
  "side-panel": `${APP_WINDOW}M14.5 4.5v15`,
  camera: `M3.5 9a2 2 0 0 1 2-2h2L9 4.8h6L16.5 7h2a2 2 0 0 1 2 2v8.5a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2z${circle(12, 13, 3.2)}`,
  undo: "M8.5 5.5L4 10l4.5 4.5M4 10h11a4.5 4.5 0 0 1 0 9h-3",
  redo: "M15.5 5.5L20 10l-4.5 4.5M20 10H9a4.5 4.5 0 0 0 0 9h3",
  "lines-all": "M3.5 6.5h17M3.5 12h17M3.5 17.5h17",
  "lines-compact": "M3.5 12h2.5M9.5 12h11M3.5 6.5H6M13.5 6.5h7M3.5 17.5H6M13.5 17.5h7",
  "lines-hidden": "M11 6.5h9.5M3.5 12H8M16 12h4.5M3.5 17.5H13M4.5 4.5l15 15",
  sun: `${circle(12, 12, 4)}M12 3v1.6M12 19.4V21M3 12h1.6M19.4 12H21M5.6 5.6l1.2 1.2M17.2 17.2l1.2 1.2M5.6 18.4l1.2-1.2M17.2 6.8l1.2-1.2`,
  moon: "M19.5 14.2A8 8 0 1 1 9.8 4.5a6.5 6.5 0 0 0 9.7 9.7z",
  tim: `${circle(12, 9, 2.8)}M6.8 19a5.2 5.2 0 0 1 10.4 0${circle(5, 10.8, 1.7)}${circle(19, 10.8, 1.7)}M2.5 17.5a2.9 2.9 0 0 1 2.6-2.8M21.5 17.5a2.9 2.9 0 0 0-2.6-2.8`,
  "r-analyst": `M4 4v16h16M7.5 15.5l3.5-4.3 3 2.5 3-4.4${circle(18, 7.8, 1.5)}`,
  "r-challenger": QUESTION,
  "r-risk": "M12 3.5l7 2.6v5.2c0 4.6-3 7.7-7 9.2-4-1.5-7-4.6-7-9.2V6.1zM9 11.8l2.2 2.2 4-4.2",
  "r-executor": "M13 3.5L5.5 13.5H11l-1 7 8-10.5h-5.6z",
  "r-guard": EYE,
  "r-reviewer": `${PAGE}M9 12.6l1.8 1.8 3.4-3.6M9 17.4h6`,
  "r-user": `${circle(12, 8.5, 3.6)}M5 20a7 6 0 0 1 14 0`,
  "r-app": `${APP_WINDOW}M3.5 9.2h17${dot(6.5, 6.9)}${dot(9, 6.9)}`,
  "t-ok": "M5 12.5l4.5 4.5L19 7.5",
  "t-no": "M6.5 6.5l11 11M17.5 6.5l-11 11",
  "t-wait": circle(12, 12, 4),
  "t-lock": `${box(5.5, 11, 13, 9, 2)}M8.5 11V8a3.5 3.5 0 0 1 7 0v3`,
  "t-warn": `M12 4.5l8.5 15h-17zM12 10v4.2${dot(12, 16.9)}`,
  unlock: `${box(5.5, 11, 13, 9, 2)}M8.5 11V8a3.5 3.5 0 0 1 6.8-1.2`,
  receipt: "M6 3.5h12v17l-3-2-3 2-3-2-3 2zM9.5 8.5h5M9.5 12.5h5",
  bolts: "M9 3.5L2.5 13.5H7l-1 7L12 10H8zM19 3.5l-6.5 10H17l-1 7L22 10h-4z",
  send: "M20.5 3.5L10.5 13.5M20.5 3.5l-6.3 17-3.7-7-7-3.7z",
  share: "M12 15V4M8 7.5L12 3.5l4 4M5 12v6.5A1.5 1.5 0 0 0 6.5 20h11a1.5 1.5 0 0 0 1.5-1.5V12",
  flask: "M9.5 3.5h5M10.5 3.5v6L5 18.3a1.5 1.5 0 0 0 1.3 2.2h11.4a1.5 1.5 0 0 0 1.3-2.2L13.5 9.5v-6M7.5 15h9",
  star: "M12 3.8l2.5 5.3 5.8.8-4.2 4 1 5.8-5.1-2.8-5.1 2.8 1-5.8-4.2-4 5.8-.8z",
  studies: "M3.5 12c2.5-8 5.5-8 8.5-3.5S17.5 12 20.5 5M5 17v3M9.7 14.5V20M14.3 16v4M19 14v6",
  minus: "M5 12h14",
  plus: "M12 5v14M5 12h14",
  pin: "M9.5 4h5l.5 6 2.5 3.5h-11L9 10zM12 13.5V20",
  caret: "M7 10l5 5 5-5",
  "to-latest": "M4 6l6 6-6 6M10.5 6l6 6-6 6M20 6v12",
  fold: "M7.5 4.5L12 9l4.5-4.5M7.5 19.5L12 15l4.5 4.5",
  unfold: "M7.5 9L12 4.5 16.5 9M7.5 15l4.5 4.5 4.5-4.5",
  maximise: "M4.5 9V4.5H9M15 4.5h4.5V9M19.5 15v4.5H15M9 19.5H4.5V15",
  restore: "M4.5 9H9V4.5M15 4.5V9h4.5M19.5 15H15v4.5M9 19.5V15H4.5",
  eye: EYE,
  "eye-off": `${EYE}M4.5 4.5l15 15`,
  fingerprint:
    "M6 18.5c1.2-2 1.5-4 1.5-6.5a4.5 4.5 0 0 1 9 0c0 1.8-.1 3.5-.5 5.2M4 14.5c.4-1.6.4-2.6.4-4A7.6 7.6 0 0 1 18.5 6.5M19.8 10.5c.3 2.5.2 4.5-.2 6.5M12 11.5c0 3.5-.4 6-1.8 9M14.3 17.5c-.2 1.2-.5 2.2-.9 3.2",
  requests: "M4.5 5.5l3 2-3 2M11 7.5h9M4.5 14.5l3 2-3 2M11 16.5h9",
  backspace: "M9 5.5h10a1.5 1.5 0 0 1 1.5 1.5v10a1.5 1.5 0 0 1-1.5 1.5H9L3 12zM11.5 9.5l5 5M16.5 9.5l-5 5",
  plug: "M9 3.5V8M15 3.5V8M6.5 8h11v3.5a5.5 5.5 0 0 1-11 0zM12 17v3.5",
  more: circle(12, 5.5, 0.7) + circle(12, 12, 0.7) + circle(12, 18.5, 0.7),
  positions: "M8 19V5M4.5 8.5L8 5l3.5 3.5M16 5v14M12.5 15.5L16 19l3.5-3.5",
  reset: "M4.5 5v4.5H9M4.9 9.5A7.6 7.6 0 1 1 4.7 14",
  copy: `${box(9, 9, 11, 11, 2)}M15 6v-.5A1.5 1.5 0 0 0 13.5 4h-8A1.5 1.5 0 0 0 4 5.5v8A1.5 1.5 0 0 0 5.5 15H6`,
  dup: `${box(8, 8, 12, 12, 2)}M4 15V6a2 2 0 0 1 2-2h9M14 11.5v5M11.5 14h5`,
  paste: `${box(9, 3.5, 6, 3.5, 1)}M9 5.2H7a2 2 0 0 0-2 2v11.3a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V7.2a2 2 0 0 0-2-2h-2`,
  up: "M12 19V5M6.5 10.5L12 5l5.5 5.5",
  down: "M12 5v14M6.5 13.5L12 19l5.5-5.5",
  note: "M6 7.5V5h12v2.5M12 5v14M9.5 19h5",
  hline: `M3 12h7M14 12h7${circle(12, 12, 2)}`,
  trash:
    "M4.5 7h15M9.5 7V4.5h5V7M6.5 7l.8 11.6A1.5 1.5 0 0 0 8.8 20h6.4a1.5 1.5 0 0 0 1.5-1.4L17.5 7M10.3 11v5M13.7 11v5",
  close: `${circle(12, 12, 8.5)}M9 9l6 6M15 9l-6 6`,
  levels: "M4 6h3M10.5 6h3M17 6h3M4 12h16M4 18h3M10.5 18h3M17 18h3",
  grid: `M10 5.5h10M4 10h16M4 14h16M10 18.5h10${circle(5.8, 5.5, 1.8)}${circle(5.8, 18.5, 1.8)}`,
  pause: "M9 6v12M15 6v12",
  play: "M8 5.5v13l10.5-6.5z",
  edit: "M4.5 19.5l1-4.2L16 4.8a1.5 1.5 0 0 1 2.1 0l1.1 1.1a1.5 1.5 0 0 1 0 2.1L8.7 18.5zM14.2 6.6l3.2 3.2",
  auto: "M5 4h14M5 20h14M12 7.5v9M9.5 10L12 7.5l2.5 2.5M9.5 14l2.5 2.5 2.5-2.5",
  front: "M5 4.5h14M12 20V9M7.5 13.5L12 9l4.5 4.5",
  back: "M5 19.5h14M12 4v11M7.5 10.5L12 15l4.5-4.5",
  palette: `M12 3.5a8.5 8.5 0 1 0 0 17c1.6 0 2.1-1.1 1.5-2.2-.7-1.3 0-2.8 1.7-2.8h1.8a3.5 3.5 0 0 0 3.5-3.5A8.5 8.5 0 0 0 12 3.5z${dot(7.5, 12)}${dot(9.8, 8)}${dot(14.5, 7.8)}`,
} as const;

/**
 * Taken from the table's keys, so a new entry can be used by name at once, and renaming or
 * removing one makes the type check fail wherever the old name is still written.
 */
export type IconName = keyof typeof ICONS;

/**
 * A missing `size` is handed on as undefined, for which LineIcon's own default steps in, so the
 * usual size is set in one place.
 */
export const Icon = ({ name, size }: { name: IconName; size?: number }) => <LineIcon path={ICONS[name]} size={size} />;

/** Says nothing to a screen reader: what it stands for is named by its control. */
export function LineIcon({ path, size = 22 }: { path: string; size?: number }) {
  // The viewBox stays at 24 units whatever the size, so the stroke scales with the drawing: about
  // 1.6 pixels at 22, about 1.3 at 18. Closed shapes stay hollow without a fill, and
  // `currentColor` lets the icon follow the text colour of the control around it.
  return (
    <svg
      className="icon"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.75}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d={path} />
    </svg>
  );
}
