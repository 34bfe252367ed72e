import { t } from "../../shared/i18n/t.ts";
import { explainStatus } from "../providers/errors.ts";

export const TAIL_CHARS = 4000;

export interface SessionFailure {
  kind: "missing" | "quota" | "login" | "old" | "other";
  /** For the user. */
  reason: string;
  /** Whether another session may fare better. */
  retry: boolean;
}

/** An HTTP status by itself; the digits of a price such as 3,429 or 1.401 are none. */
const status = (code: number) => String.raw`(?<!\d[.,])\b${code}\b(?![.,]\d)`;

const MISSING = /command not found: claude|claude: not found|is not recognized as an internal or external command/i;
const QUOTA = new RegExp(
  `usage limit|rate limit|limit reached|quota|credit balance|out of usage|out of extra usage|${status(429)}`,
  "i",
);
const LOGIN = new RegExp(
  `not logged in|please run /login|invalid api key|authentication|unauthorized|${status(401)}`,
  "i",
);
const OLD = /unknown option|unknown argument/i;

interface SessionExit {
  exitCode: number | null;
  startError?: string;
  /** The service that answered in Claude's place. */
  service?: string;
}

/** Why a session ended without handing anything in, judged by its last words. */
export function failureOf(output: string, { exitCode, startError, service }: SessionExit): SessionFailure {
  const text = output.slice(-TAIL_CHARS);
  const final = (kind: SessionFailure["kind"], reason: string) => ({ kind, reason, retry: false });
  if (startError?.includes("ENOENT") || exitCode === 127 || MISSING.test(text)) {
    return final("missing", t("Claude Code tidak ditemukan di komputer ini. Pasang Claude Code, lalu coba lagi."));
  }
  if (service && QUOTA.test(text)) return final("quota", explainStatus(service, 429, ""));
  if (service && LOGIN.test(text)) return final("login", explainStatus(service, 401, ""));
  if (QUOTA.test(text)) {
    return final("quota", t("Kuota Claude Code habis atau sedang dibatasi. Coba lagi setelah kuota pulih."));
  }
  if (LOGIN.test(text)) {
    return final("login", t("Claude Code belum masuk ke akun. Buka Claude Code sekali dan masuk, lalu coba lagi."));
  }
  if (OLD.test(text)) {
    return final(
      "old",
      t("Versi Claude Code di komputer ini terlalu lama untuk Tim Trading AI. Perbarui Claude Code."),
    );
  }
  return { kind: "other", reason: t("sesi berakhir tanpa menyerahkan hasil"), retry: true };
}
