/*
 * Draws the Experts tab of MetaTrader 5's Options dialog as one SVG, with numbered red marks
 * beside the places that the guide's steps speak of. The tables above the component hold labels
 * and positions, and the component only maps over them, without state or props. All positions are
 * units of the 1216 by 758 viewBox, so the drawing scales as a whole. The dialog's own words stay
 * as they are; only the aria-label is translated.
 */
import { t } from "../../shared/i18n/t.ts";

/* A drawing of another program's dialog: it looks the same in both themes. */
const TABS = ["General", "Server", "Charts", "Experts", "Trade", "Events", "Notifications"];
/**
 * `y` is the middle of a row: at 108 the box runs from 96 to 120 and the text's baseline is at
 * 116. The text is also the React key, so no two rows may share it. Marks 2 and 3 repeat the
 * heights 108 and 390 of the ticked rows, and have to move with them.
 */
const ROWS: [y: number, ticked: boolean, text: string][] = [
  [108, true, "Allow algorithmic trading"],
  [166, false, "Disable algorithmic trading when the account has been changed"],
  [212, false, "Disable algorithmic trading when the profile has been changed"],
  [258, false, "Disable algorithmic trading when the charts symbol or period has been changed"],
  [332, false, "Allow DLL imports (potentially dangerous, enable only for trusted applications)"],
  [390, true, "Allow WebRequest for listed URL:"],
];
/** Where each step's number stands: beside the option that the step is about. */
const MARKS: [x: number, y: number][] = [
  [297, 62],
  [26, 108],
  [26, 390],
  [650, 480],
  [724, 728],
];

/** MT5's options with all that the guide asks for, numbered as its steps. */
export function Mt5OptionsPicture() {
  // SVG paints in the order written: the marks come last so that nothing covers them. The tabs' x
  // positions are matched to TABS by index, so a tab added there needs a number here too.
  return (
    <svg
      className="mt5-options-picture"
      viewBox="0 0 1216 758"
      role="img"
      aria-label={t(
        "Jendela Options MetaTrader 5, tab Experts: Allow algorithmic trading dan Allow WebRequest for listed URL dicentang, 127.0.0.1 ada di daftar alamat.",
      )}
      fontFamily="var(--font)"
      fontSize="22"
      fill="#23272c"
    >
      <rect width="1216" height="758" rx="14" fill="#f3f4f6" />
      <text x="24" y="32" fontWeight="600">
        Options
      </text>
      {TABS.map((tab, i) => (
        <g key={tab}>
          {tab === "Experts" && <rect x={318} y={42} width="112" height="42" fill="#fff" stroke="#c6cbd1" />}
          <text x={[28, 122, 204, 334, 452, 534, 622][i]} y="71">
            {tab}
          </text>
        </g>
      ))}
      <rect x="12" y="84" width="1192" height="606" fill="#fff" stroke="#c6cbd1" />
      {ROWS.map(([y, ticked, text]) => (
        <g key={text}>
          <rect
            x="56"
            y={y - 12}
            width="24"
            height="24"
            rx="4"
            fill={ticked ? "#1c66c0" : "#fff"}
            stroke={ticked ? "#1c66c0" : "#8b939e"}
          />
          {ticked && <path d={`M61 ${y}l5 6 9-11`} fill="none" stroke="#fff" strokeWidth="3" />}
          <text x="94" y={y + 8} fontWeight={ticked ? 600 : 400}>
            {text}
          </text>
        </g>
      ))}
      <rect x="94" y="420" width="1084" height="244" fill="#fff" stroke="#8b939e" />
      <rect x="96" y="456" width="1080" height="48" fill="#dfeafb" />
      <text x="112" y="488" fontWeight="600">
        127.0.0.1
      </text>
      <text x="112" y="536" fill="#7b8490">
        add new URL like 'https://www.mql5.com'
      </text>
      {["OK", "Cancel", "Help"].map((name, i) => (
        <g key={name}>
          <rect x={756 + i * 152} y="704" width="140" height="42" rx="6" fill="#fff" stroke="#8b939e" />
          <text x={826 + i * 152} y="733" textAnchor="middle">
            {name}
          </text>
        </g>
      ))}
      {MARKS.map(([x, y], i) => (
        <g key={`${x} ${y}`}>
          <circle cx={x} cy={y} r="20" fill="#c7322d" />
          <text x={x} y={y + 9} textAnchor="middle" fontSize="26" fontWeight="700" fill="#fff">
            {i + 1}
          </text>
        </g>
      ))}
    </svg>
  );
}
