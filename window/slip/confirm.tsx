import { useState } from "react";
import { deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import { accountKind } from "../account/account.ts";
import { useTradingBlock } from "../account/terminal-block.tsx";
import { useNow } from "../base/clocks.ts";
import { ONE_PRESS, takeStrayPress } from "../base/state/stray-presses.ts";
import { isOperated } from "../base/state/untaken-presses.ts";
import { AI_DENY, aiManages, aiTrades } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { useArmed } from "../base/widgets/use-armed.ts";
import { simulatedText } from "./deed.ts";
import { intoSight } from "./into-sight.ts";
import type { SlipPreview } from "./preview.ts";
import { hangs, type SlipPhase, secondsLeft } from "./session.ts";
import { ticketsOf } from "./superseded.ts";

/** `account` is the name of the account when there are several to confuse. */
export function confirmLabel(preview: SlipPreview, account: string | undefined): string {
  const { mode, legs } = preview;
  const live = mode === "LIVE";
  const deed = deedOf(preview);
  if (live && deed === "cancel") {
    return account ? t("Ya, batalkan di {account}", { account }) : t("Ya, batalkan");
  }
  if (live && deed === "change") return account ? t("Ya, ubah di {account}", { account }) : t("Ya, ubah");
  if (live && deed === "close") return account ? t("Ya, tutup di {account}", { account }) : t("Ya, tutup");
  if (account) return live ? t("Kirim ke {account}", { account }) : t("Validasi di {account}", { account });
  if (legs) return live ? t("Kirim {n} order", { n: legs.length }) : t("Validasi {n} order", { n: legs.length });
  return live ? t("Kirim order") : t("Validasi order");
}

/** What a yes does. */
export function consequence(preview: SlipPreview, account?: AccountView, isBlocked = false): string {
  const deed = deedOf(preview);
  if (preview.mode !== "LIVE") return simulatedText(deed);
  if (isBlocked) return t("Selama MT5 memblokir trading, tombol di bawah tidak bisa mengirim apa pun ke broker.");
  if (deed === "cancel") return t("Menekan tombol di bawah membatalkan order di broker.");
  // Who fears a second order would say no, and leave the position without its stop.
  if (preview.about.action === "auto") {
    return t(
      "Menekan tombol di bawah mengubah aturan stop otomatis di EA. Aturan itu hanya berjalan selama MT5 terbuka dan EA terpasang di chart. Tidak ada order baru.",
    );
  }
  if (deed === "change") return t("Menekan tombol di bawah mengubah yang sudah ada di broker. Tidak ada order baru.");
  if (deed === "close") return t("Menekan tombol di bawah langsung menutupnya di broker. Tidak ada order baru.");
  // On a demo account nothing warns of real money: users would learn to overlook the warning where it is true.
  const sends =
    account && accountKind(account) === "demo"
      ? t("Menekan tombol di bawah mengirim order ke broker. Ini akun demo: bukan uang asli.")
      : t("Menekan tombol di bawah mengirim order sungguhan ke broker dengan uang asli.");
  if (!preview.basket_profit) return sends;
  return `${sends} ${t("Target total hanya berjalan selama MT5 terbuka dan EA terpasang di chart.")}`;
}

/** What an AI's press on the yes does, so that a no to it holds for as much and no more. */
function tradedBy(preview: SlipPreview) {
  const [deed, symbol, tickets] = [deedOf(preview), preview.about.symbol.replace("*", ""), ticketsOf(preview)];
  if (!deed || tickets.length === 0) return aiTrades([symbol], !deed);
  const entries = tickets.map((ticket) => ({ symbol, ticket }));
  return aiManages(entries, deed === "change" ? "change" : "end");
}

const MINUTE = 60;

/** Read out once a minute, then at the last half minute and the last ten seconds; twice a second would be noise. */
export const isReadOut = (left: number): boolean => left % MINUTE === 0 || left === 30 || left === 10;

interface SlipCountdownProps {
  left: number;
  total: number;
  expired: boolean;
  /** It has been confirmed: "0 seconds left" would read as too late. Its place stays, so that no button moves. */
  over: boolean;
}

/** How long the preview can still be confirmed. */
function SlipCountdown({ left, total, expired, over }: SlipCountdownProps) {
  const text = expired ? t("Preview kedaluwarsa, buat ulang") : t("Berlaku {n} detik lagi", { n: left });
  return (
    <div
      className={expired ? "slip-countdown slip-countdown-expired" : "slip-countdown"}
      style={over ? { visibility: "hidden" } : undefined}
    >
      <span className="slip-countdown-bar" aria-hidden="true">
        <span style={{ width: `${(left / total) * 100}%` }} />
      </span>
      <span aria-hidden={expired || undefined}>{text}</span>
      <span className="unseen" role="status">
        {isReadOut(left) && text}
      </span>
    </div>
  );
}

interface SlipConfirmProps {
  phase: Extract<SlipPhase, { at: "ready" | "confirming" }>;
  account: AccountView | undefined;
  label: string;
  /** No AI may press the button that sends. */
  userOnly: boolean;
  /** An AI prepared it, and its slip opened by itself. */
  offered: boolean;
  /** What it is about is another position by now. */
  isOver: boolean;
  /** Others have changed what it is about, so that a yes would be refused. */
  isOvertaken: boolean;
  /** The slip has stood there long enough for a no to be meant for it. */
  mayCancel: boolean;
  /** The same for a no by Escape, which counts before a yes does. */
  mayLeave: boolean;
  /** It stands where its user was reading something else. */
  mustBeRead: boolean;
  onRead(): void;
  /** `age`: how long ago it was pressed, in milliseconds. */
  onConfirm(age: number): void;
  /** Makes the preview anew; one that an AI has made only that AI can. */
  onRenew(): void;
  onCancel(): void;
}

/** The question itself: how long it stands, what a yes does, and the two answers. */
export function SlipConfirm(props: SlipConfirmProps) {
  const { phase, account, label, userOnly, offered, mayCancel, mayLeave, mustBeRead } = props;
  const { onRead, onConfirm, onRenew, onCancel } = props;
  const now = useNow(500);
  const left = secondsLeft(phase, now);
  const armed = useArmed(offered ? "by itself" : "by a press") && mayLeave;
  const { preview } = phase;
  const sending = phase.at === "confirming";
  const expired = !sending && left === 0;
  const late = hangs(phase, now);
  const isBlocked = useTradingBlock(account?.key) !== "";
  const isOutdated = (props.isOvertaken || props.isOver) && !sending;
  const renews = isOutdated && !offered && !props.isOver;
  // A line that comes above the buttons moves them: Send may come to where the emergency stop was.
  const [wasStray, setWasStray] = useState(false);
  const unlessStray = (act: () => void) => {
    const isStray = takeStrayPress() && !isOperated();
    setWasStray(isStray);
    if (!isStray) act();
  };
  // To a question that cancels an order, "Batal" would read as the yes.
  const no = deedOf(preview) === "cancel" ? t("Tidak") : t("Batal");
  return (
    <>
      <SlipCountdown left={left} total={preview.expires_in_s} expired={expired} over={sending} />
      <p className="unseen" role="status">
        {sending && t("Mengirim…")}
      </p>
      <p
        ref={late || isOutdated || wasStray ? intoSight : undefined}
        className={preview.mode === "LIVE" ? "slip-consequence" : "slip-consequence muted"}
      >
        {late && preview.mode === "LIVE"
          ? t("MT5 belum menjawab. Menutup slip ini tidak menghentikan pengirimannya; hasilnya tampil begitu dijawab.")
          : isOutdated
            ? t("Belum ada yang dikirim.")
            : wasStray
              ? t(
                  "Klik tadi tidak dihitung: tombolnya baru saja sampai di bawah kursor. Tunggu sebentar, lalu klik lagi.",
                )
              : mustBeRead
                ? t("Slip ini muncul di tempat slip lain. Tombol untuk menyetujuinya menyusul.")
                : consequence(preview, account, isBlocked)}
      </p>
      {/*
        The next question may take this one's place: a double click answers only one. Tab stops at a button that doesn't
        count yet, or a quick way to the yes would end on the no.
      */}
      <div className="slip-answers" {...SINGLE_PRESS} {...ONE_PRESS}>
        <Button disabled={sending && !late} aria-disabled={(!sending && !mayCancel) || undefined} onClick={onCancel}>
          {late ? t("Kembali") : no}
        </Button>
        <Button
          kind="main"
          className="slip-send"
          {...(userOnly && AI_DENY)}
          {...tradedBy(preview)}
          disabled={sending || expired || (isOutdated && !renews)}
          aria-disabled={!armed || undefined}
          onClick={({ timeStamp }) =>
            armed &&
            unlessStray(() => (renews ? onRenew() : mustBeRead ? onRead() : onConfirm(performance.now() - timeStamp)))
          }
        >
          {sending ? t("Mengirim…") : renews ? t("Siapkan lagi") : mustBeRead ? t("Sudah saya baca") : label}
        </Button>
      </div>
    </>
  );
}
