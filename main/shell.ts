import { EventEmitter, once } from "node:events";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { bundlesUnderWay } from "../core/risk/bundles/send-bundle.ts";
import { closesUnderWay, leaveCloses, tellCutCloses } from "../core/risk/cut-closes.ts";
import { damagedFile } from "../core/store/db.ts";
import { setCoreLang } from "../core/text/ct.ts";
import type { Application } from "../desktop/application.ts";
import { type MessageBox, showMessage } from "../desktop/dialogs.ts";
import { version } from "../package.json";
import { API_TABLE } from "../shared/api.ts";
import { CH } from "../shared/channels.ts";
import { errorText } from "../shared/error-text.ts";
import { HIDES_NUMBERS, withoutNumbers } from "../shared/hidden-numbers.ts";
import { setLang, t } from "../shared/i18n/t.ts";
import type { Language } from "../shared/settings.ts";
import { type ShimCommand, shimCommand } from "./ai-clients/shim-command.ts";
import { Awake, guardedByExperts, waitingAutomations } from "./awake.ts";
import type { Damaged } from "./damaged-file.ts";
import { log } from "./log.ts";
import { type LostFile, lostFiles } from "./lost-files.ts";
import { MAKER } from "./maker.ts";
import { SlipOffers } from "./mcp/slip-offers.ts";
import { makeShowNote } from "./notices/show-note.ts";
import { Unseen } from "./notices/unseen.ts";
import { paced } from "./paced.ts";
import { AskWindow } from "./page/ask-window.ts";
import type { Push } from "./page/push.ts";
import { WindowTexts } from "./page/window-texts.ts";
import { askUnlocked } from "./pin/ask-unlocked.ts";
import { PinLock } from "./pin/lock.ts";
import { WhileLocked } from "./pin/while-locked.ts";
import { Quit, quitQuestion } from "./quit.ts";
import { Quotes } from "./quotes.ts";
import { SeatTokens } from "./seats/tokens.ts";
import type { Services } from "./services.ts";
import type { AppSettings } from "./settings/schema.ts";
import { StatusDesk } from "./status.ts";
import type { Switches } from "./switches.ts";
import { UpdateWatch } from "./updates/watch.ts";
import { tellUnsentClicks, WaitingClicks } from "./waiting-clicks.ts";
import type { MainWindow } from "./window.ts";

const BOARD_PUSH_MS = 150;
const LOOK_MS = 500;

interface ShellEvents {
  /** Settings were saved; both records are whole. */
  settings: [now: AppSettings, before: AppSettings];
  /** Experts can connect from now on. */
  listening: [];
  /** The page asked for the first time how things stand. */
  ready: [];
  /** No PIN keeps the window closed any more. */
  unlocked: [];
}

/**
 * What every part of the main process shares. This much is there whatever fails at the start, so that the user always
 * gets a window that says what is wrong; the services come after it, one by one.
 */
export class Shell extends EventEmitter<ShellEvents> {
  readonly app: Application;
  readonly version = version;
  readonly switches: Switches;
  readonly log = log;
  /** What lies beside the program for its user. */
  readonly resources: string;

  /** Whether an expert has yet to hear from the window of a change of the alerts that it keeps. */
  alertsOwed = false;
  /** None until settings.json has been read, and when it can't be. */
  settings: AppSettings | undefined;
  settingsFile = "";
  /** The settings came with LIVE into a folder that was in simulation, which its user has yet to hear. */
  liveHeld = false;
  /** The disk has refused some of `settings`. */
  settingsBehind = false;
  /** One of these is the simulation: the next start would be LIVE. */
  simulationUnsaved = false;
  /** The language in force without settings. */
  spoken: Language = "id";
  /** What the folder had before this start, and has no more. */
  readonly lost: readonly LostFile[];
  restartPending = false;

  #startupFault: unknown;
  startupError: string | undefined;
  /** The file that keeps the program, or a part of it, from starting. */
  damaged: Damaged | undefined;
  /** Worded at each look, so that it follows the language. */
  bridgeError: (() => string) | undefined;
  listening = false;

  /** The services that run; see `service` for those that must. */
  readonly services: Partial<Services> = {};
  readonly failures = new Map<keyof Services, string>();
  /** Settled when every service has started or failed. */
  started: Promise<void> = Promise.resolve();

  readonly window: MainWindow;
  /** Settled once the window's page is loaded and answers; what a start catches up on waits for it. */
  readonly shown: Promise<unknown>;
  readonly quit: Quit;
  readonly awake: Awake;
  readonly pin: PinLock;
  readonly texts: WindowTexts;
  readonly whileLocked: WhileLocked;
  readonly unseen: Unseen;
  readonly quotes: Quotes;
  readonly clicks = new WaitingClicks(log);
  readonly asking: AskWindow;
  readonly status: StatusDesk;
  readonly updates: UpdateWatch;
  readonly offers: SlipOffers;
  readonly showNote: ReturnType<typeof makeShowNote>;
  readonly shim: ShimCommand;
  readonly seats = new SeatTokens();
  /** Tell the window to read a desk's board again, however often they are called. */
  readonly teamPush = paced(BOARD_PUSH_MS, () => this.push("onTeamChanged"));
  readonly watchPush = paced(BOARD_PUSH_MS, () => this.push("onWatchChanged"));

  /** `program` is the folder that the program runs from. */
  constructor(app: Application, window: MainWindow, switches: Switches, program: string) {
    super();
    this.app = app;
    this.window = window;
    this.shown = Promise.all([once(window, "loaded"), once(this, "ready")]);
    this.switches = switches;
    this.resources = switches.packaged ? program : dirname(program);
    const { push } = this;
    const { userData } = app;
    this.lost = lostFiles(userData, window.isNew);
    const runtime = () => this.services.runtime;
    /** What the team still looks after; nothing works on those of a forgotten account. */
    const cases = (rt = runtime()) => rt?.team.followed().filter(({ account }) => rt.accounts.has(account)).length ?? 0;

    this.quit = new Quit({
      app,
      question: () =>
        switches.scripted
          ? undefined
          : quitQuestion(this.awake.waiting, cases(), this.staysInBackground, this.clicks.count),
      // Whoever has forgotten the PIN must get out, too.
      ask: (box) => this.#show(box),
      sends: () => (switches.scripted ? undefined : bundlesUnderWay()),
      closes: () => (switches.scripted ? undefined : this.closes()),
      lastWork: () => {
        // Behind the lock the window changes nothing in a terminal, but for what it was already closing.
        const alerts = this.alertsOwed && !this.pin.isLocked;
        const closing = this.closes();
        if (!alerts && !closing) return undefined;
        return (limitMs) =>
          Promise.all([
            alerts && this.#handOverAlerts(limitMs),
            closing && Promise.race([closing(), sleep(limitMs, undefined, { ref: false })]),
          ]);
      },
      stay: this.focus,
      log,
    });
    this.awake = new Awake({
      waiting: () => waitingAutomations(runtime()),
      running: () => cases() + guardedByExperts(runtime()),
      wanted: () => this.settings?.keepAwake === true,
      log,
    });
    this.pin = new PinLock(join(userData, "pin.json"), {
      bio: () => ({ available: false, kind: process.platform === "win32" ? "windows" : "none" }),
      promptBio: async () => false,
      changed: () => {
        this.whileLocked.follow();
        push("onPin", this.pin.view);
        if (!this.pin.isLocked) this.emit("unlocked");
        this.status.push();
      },
      log,
      now: Date.now,
    });
    this.texts = new WindowTexts(join(userData, "window.json"), log);
    this.whileLocked = new WhileLocked(this.pin, () => this.texts.read());
    this.unseen = new Unseen(push);
    this.quotes = new Quotes({ bridge: () => runtime()?.bridge, active: () => runtime()?.active });
    this.asking = new AskWindow({ push, open: () => this.window.current !== undefined });
    for (const change of ["page", "closed"] as const) {
      window.on(change, () => this.asking.begin());
      window.on(change, () => {
        this.alertsOwed = false;
      });
      window.on(change, () => this.offers.pageGone());
      window.on(change, () => {
        const dropped = this.clicks.forget();
        if (dropped.size > 0) tellUnsentClicks(this, this.services.runtime!, dropped);
      });
      window.on(change, () => {
        leaveCloses();
        window.once("loaded", () => {
          const rt = runtime();
          for (const account of rt?.accounts.keys() ?? []) void tellCutCloses(rt!, account);
        });
      });
    }
    this.status = new StatusDesk({
      runtime,
      app: { version, packaged: switches.packaged, since: performance.timeOrigin },
      dataDir: userData,
      maxAccounts: () => this.settings?.maxAccounts,
      conflicts: () => this.unseen.conflicts,
      listening: () => this.listening,
      error: () => this.startupError ?? this.bridgeError?.(),
      startFailed: () => this.startupError !== undefined,
      simulationUnsaved: () => this.simulationUnsaved,
      push,
    });
    this.updates = new UpdateWatch({
      version,
      userData,
      source: () => this.settings?.updateSource || this.updateDefault,
      maker: MAKER.releases,
      changed: (state) => push("onUpdate", state),
      log,
      now: Date.now,
    });
    this.offers = new SlipOffers({
      push,
      isOpen: (token) => runtime()?.canConfirm(token) ?? false,
      awaitsTurn: (token) => runtime()?.awaitsTurn(token) ?? false,
      now: Date.now,
    });
    this.showNote = makeShowNote({
      window: this.window,
      shown: this.shown,
      hidden: () => this.pin.hidesNotes,
      asShown: this.asShown,
      unseen: switches.hidden,
      push: this.asking.tell,
      log,
    });
    this.shim = shimCommand(program, userData);
  }

  /** Positions that presses in the window are closing; see `closesUnderWay`. */
  readonly closes = (rt = this.services.runtime) => rt && closesUnderWay(rt);

  readonly #handOverAlerts = (limitMs: number) => this.asking.ask("alert", "alerts", { op: "hand_over" }, limitMs);

  readonly push: Push = (name, ...values) => this.window.messages.push(CH[API_TABLE[name][1]], ...values);

  readonly hidesNumbers = async (): Promise<boolean> => (await this.texts.read())[HIDES_NUMBERS] === "1";

  /** A text of ours for the screen: without account numbers while the window hides those. */
  readonly asShown = async (text: string): Promise<string> => {
    const hides = await this.hidesNumbers().catch((error) => {
      this.log("window texts:", error);
      return true;
    });
    return hides ? withoutNumbers(text, this.services.runtime?.book.list() ?? []) : text;
  };

  get language(): Language {
    return this.switches.lang ?? this.settings?.language ?? this.spoken;
  }

  /** On macOS a closed window doesn't end the program: the menu bar has it. */
  get staysInBackground(): boolean {
    return process.platform === "darwin" && !this.switches.smoke && this.switches.capture === undefined;
  }

  /** The expert's files, for the user to install in MT5. */
  get eaFolder(): string {
    return join(this.resources, "ea");
  }

  get updateDefault(): string {
    return this.switches.packaged ? (MAKER.releases ?? "") : "";
  }

  /** Both translators follow the language in force, and so does what keeps the program from starting. */
  speak(): void {
    setLang(this.language);
    setCoreLang(this.language);
    if (this.startupError !== undefined) this.startupError = this.noteDamage(this.#startupFault);
  }

  /** A development run may force the colours. */
  showColours(): void {
    this.window.theme.colours = this.switches.theme ?? this.settings?.theme ?? "system";
  }

  /** Ends the start: whatever would have come next stays away, and the window says why. */
  fatal(error: unknown): void {
    this.#startupFault = error;
    this.startupError = this.noteDamage(error);
    log("startup error:", errorText(error));
  }

  /** Answers what went wrong, in words for the user. A database's own are for programmers; a text's name the line. */
  noteDamage(error: unknown): string {
    const file = damagedFile(error);
    if (!file) return errorText(error);
    const damage = t(
      "File data ini rusak atau tidak tersalin lengkap: {file}. Salinan lengkap folder data, yang dibuat selagi ZUV tertutup, bisa memulihkannya.",
      { file },
    );
    const problem = file.endsWith(".sqlite") ? damage : `${damage}\n${errorText((error as Error).cause ?? error)}`;
    this.damaged = { file, problem };
    return problem;
  }

  /** A service that the work can't do without; waits while it may still come, and says what keeps it away. */
  async service<Name extends keyof Services>(name: Name): Promise<Services[Name]> {
    if (!this.services[name]) await this.started;
    const service = this.services[name];
    if (service) return service as Services[Name];
    throw new Error(this.failures.get(name) ?? this.startupError ?? t("Aplikasi belum siap."));
  }

  /** Asks the user, while the window isn't locked; answers the number of the pressed button. */
  readonly ask = (box: MessageBox): Promise<number> =>
    askUnlocked(this.pin, () => once(this, "unlocked"), box, this.#show);

  readonly #show = (box: MessageBox): Promise<number> => {
    const place = { title: "Zuvara", profile: join(this.app.userData, "browser-question") };
    return showMessage(this.window.current, place, box, this.asShown).catch(async (error) => {
      // The page may have been loaded anew, and have taken along what nobody had read.
      do await sleep(LOOK_MS, undefined, { ref: false });
      while (box.unasked && !this.quit.begun && !this.window.ready);
      if (!box.unasked || this.quit.begun) throw error;
      return this.#show(box);
    });
  };

  readonly focus = async (): Promise<void> => {
    if (!this.quit.begun) await this.window.focus().catch((error) => log("window:", error));
  };

  /** For openers, which answer what went wrong: where nobody waits for the answer. */
  readonly noted = (opened: Promise<string>): void => {
    void opened.then((problem) => problem && log(problem));
  };
}
