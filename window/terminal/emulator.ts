import { FitAddon } from "@xterm/addon-fit";
import { type IDisposable, type ITerminalOptions, Terminal } from "@xterm/xterm";
import "@xterm/xterm/css/xterm.css";
import { windowApi } from "../base/api.ts";
import { isMac, isWindows } from "../base/platform.ts";
import { BRAND_ICON } from "../base/widgets/brand-mark.tsx";
import { bannerVersion, LOGO, terminalBanner } from "./banner.ts";
import { keyGoesTo } from "./input.ts";
import { terminalOptions, terminalPrefs, terminalTheme } from "./look/prefs.ts";
import { reportWheel, screenOf } from "./wheel.ts";

interface Listeners {
  onInput(text: string): void;
  onResize(): void;
}

/** Long output is written in pieces: the emulator lets the window draw between two writes, never within one. */
const PIECE = 8192;

const darkScheme = matchMedia("(prefers-color-scheme: dark)");

function look(): ITerminalOptions {
  const prefs = terminalPrefs.get();
  const theme = terminalTheme(prefs, darkScheme.matches);
  return { ...terminalOptions(prefs), theme: { ...theme, cursorAccent: theme.background } };
}

/** A tab's screen. It is made once and moved from panel to panel, so that what it shows stays. */
export class Emulator {
  readonly #host = document.createElement("div");
  readonly #fit = new FitAddon();
  readonly #terminal: Terminal;
  readonly #stopFollowing: () => void;
  /** The logo beside the banner, and the banner's width. */
  #mark: { logo: IDisposable; width: number } | undefined;

  constructor(screen: HTMLElement, { onInput, onResize }: Listeners) {
    const host = this.#host;
    host.className = "tm-host";
    screen.append(host);
    const terminal = new Terminal({
      ...look(),
      allowProposedApi: true,
      macOptionIsMeta: true,
      // A program chooses a link's words freely, so where it leads is shown too.
      linkHandler: {
        activate: (_, address) => void open(address),
        hover: (_, address) => host.setAttribute("title", address),
        leave: () => host.removeAttribute("title"),
      },
    });
    this.#terminal = terminal;
    terminal.loadAddon(this.#fit);
    terminal.open(host);
    terminal.attachCustomKeyEventHandler((event) => this.#takes(event));
    terminal.onData(onInput);
    terminal.onResize(({ cols }) => {
      if (this.#mark && cols < this.#mark.width) this.#dropMark();
      onResize();
    });
    reportWheel(terminal, host);
    this.#offerReadOuts();

    const applyTerminalPrefs = () => {
      terminal.options = look();
      this.fit();
    };
    const unsubscribe = terminalPrefs.subscribe(applyTerminalPrefs);
    darkScheme.addEventListener("change", applyTerminalPrefs);
    this.#stopFollowing = () => {
      unsubscribe();
      darkScheme.removeEventListener("change", applyTerminalPrefs);
    };
  }

  get size(): [cols: number, rows: number] {
    return [this.#terminal.cols, this.#terminal.rows];
  }

  moveTo(screen: HTMLElement): void {
    if (this.#host.parentElement !== screen) screen.append(this.#host);
  }

  /** Fits the terminal to its element. A hidden element has no size, so the terminal keeps its last. */
  fit(): void {
    if (this.#host.clientHeight === 0) return;
    const terminal = this.#terminal;
    const size = String(this.size);
    const { viewportY, baseY } = terminal.buffer.active;
    this.#fit.fit();
    if (viewportY < baseY || size === String(this.size)) return;
    // Its lines are broken anew, and what was printed unseen would end below the reach of its scroll bar.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        terminal.scrollToTop();
        terminal.scrollToBottom();
      }),
    );
  }

  /** `onTaken` is called when the emulator has processed the text. */
  write(text: string, onTaken?: () => void): void {
    let from = 0;
    for (; text.length - from > PIECE; from += PIECE) this.#terminal.write(text.slice(from, from + PIECE));
    this.#terminal.write(text.slice(from), onTaken);
  }

  focus(): void {
    this.#terminal.focus();
  }

  clear(): void {
    this.#dropMark();
    this.#terminal.clear();
  }

  reset(): void {
    this.#dropMark();
    this.#terminal.reset();
  }

  /** Left out on Windows, whose console paints the whole screen anew when it starts. */
  showBanner(): void {
    if (isWindows()) return;
    this.fit();
    const terminal = this.#terminal;
    const banner = terminalBanner(bannerVersion.get(), ...this.size);
    if (!banner) return;
    const marker = terminal.registerMarker();
    terminal.registerDecoration({ marker, x: 0, ...LOGO })?.onRender((element) => {
      if (element.childElementCount > 0) return;
      element.classList.add("tm-mark");
      element.append(Object.assign(new Image(), { src: BRAND_ICON, alt: "", draggable: false }));
    });
    this.#mark = { logo: marker, width: banner.width };
    terminal.write(banner.text);
  }

  dispose(): void {
    this.#stopFollowing();
    this.#terminal.dispose();
    this.#host.remove();
  }

  #dropMark(): void {
    this.#mark?.logo.dispose();
    this.#mark = undefined;
  }

  #takes(event: KeyboardEvent): boolean {
    const terminal = this.#terminal;
    const goesTo = keyGoesTo(event, isMac(), terminal.hasSelection());
    if (goesTo === "copy") {
      event.preventDefault();
      if (terminal.hasSelection()) void windowApi.copyText(terminal.getSelection());
      terminal.clearSelection();
    }
    return goesTo === "program";
  }

  /** For scripts that inspect the window. */
  #offerReadOuts(): void {
    const terminal = this.#terminal;
    Object.assign(this.#host, {
      zuvRows: () => {
        const { active } = terminal.buffer;
        const line = (row: number) =>
          active
            .getLine(active.viewportY + row)
            ?.translateToString(true)
            .trimEnd() ?? "";
        return Array.from({ length: terminal.rows }, (_, row) => line(row));
      },
      zuvInfo: () => {
        const { buffer, modes, rows, cols } = terminal;
        return {
          screen: buffer.active.type,
          mouse: modes.mouseTrackingMode,
          scrollback: buffer.active.viewportY,
          rows,
          cols,
        };
      },
      zuvCell: () => screenOf(this.#host).height / terminal.rows,
    });
  }
}
