/*
 * Draws the lock over the window: a card with either the PIN entry or the help for a forgotten
 * PIN, and below it a list of what keeps running. Screen keys and keyboard feed one PinPad, which
 * sends the PIN by itself at the sixth digit and holds the state behind the dots, the message and
 * the disabled keys. A right PIN closes nothing here: the screen goes when its parent, told of the
 * new lock state, no longer renders it.
 */
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { PinView } from "../../shared/pin.ts";
import { accountName, hasBroker } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { useFocusTrap } from "../base/widgets/focus.ts";
import { Icon } from "../base/widgets/icons.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import { PIN_LENGTH, PinPad } from "./pad.ts";
import { holdDurationText, useCountdown } from "./state.ts";
import "./lock-screen.css";

const DIGITS = ["1", "2", "3", "4", "5", "6", "7", "8", "9"];

/**
 * Fills the first n dots, so it tells how many digits are typed but not which.
 */
function PinDots({ n, bad }: { n: number; bad: boolean }) {
  return (
    <div className="pin-dots" data-bad={bad || undefined} aria-hidden="true">
      {Array.from({ length: PIN_LENGTH }, (_, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they have no other name
        <i key={i} data-on={i < n || undefined} />
      ))}
    </div>
  );
}

/** Whose window it is; no money is ever told here. */
function Owner() {
  const { active } = useApp();
  const hidden = useHideAccountNumbers();
  if (!active) return null;
  return (
    <p className="muted">
      {accountName(active, hidden)}, {active.demo || active.kind === "demo" ? t("akun demo") : t("akun real")}
    </p>
  );
}

interface PinEntryProps {
  pin: PinView;
  titleId: string;
  onForgot(): void;
}

/**
 * Going to the forgotten-PIN view and back unmounts this, so digits typed so far are dropped and a
 * new pad starts with the hold from pin.holdUntil.
 */
function PinEntry({ pin, titleId, onForgot }: PinEntryProps) {
  // Made in an initialiser, which React runs for the first render only: a pad made on each render
  // would lose its digits.
  const [pad] = useState(() => new PinPad(windowApi, pin.holdUntil));
  const { digits, message, holdUntil } = pad.use();
  const left = useCountdown(holdUntil);
  const held = left > 0;

  // The pad keeps its own copy of the hold, so it must be told when a new view brings another one.
  // Running only on a change leaves alone a hold that the pad has set itself after a refused try.
  useEffect(() => pad.hold(pin.holdUntil), [pad, pin.holdUntil]);
  useEffect(() => {
    const type = (event: KeyboardEvent) => {
      // Shortcuts stay shortcuts: Ctrl+1 types no digit.
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      // The pad's own name for Backspace is "del". The pattern below is anchored at both ends, or
      // a key such as "F1" would pass as a digit.
      const key = event.key === "Backspace" ? "del" : event.key;
      if (key !== "del" && !/^[0-9]$/.test(key)) return;
      event.preventDefault();
      // A key that is held down repeats, and must not use up the tries.
      if (!event.repeat || key === "del") pad.press(key);
    };
    // On the document, so that typing works whichever part of the card has the focus.
    document.addEventListener("keydown", type);
    return () => document.removeEventListener("keydown", type);
  }, [pad]);

  // The pad ignores digits during a hold anyway; disabling the keys lets the user see it.
  const digit = (key: string) => (
    <button key={key} type="button" className="pin-key" disabled={held} onClick={() => pad.press(key)}>
      {key}
    </button>
  );
  return (
    <>
      <span className="pin-badge">
        <Icon name="t-lock" size={24} />
      </span>
      <h2 id={titleId}>{t("ZUV terkunci")}</h2>
      {pin.cfg.showAccount && <Owner />}
      <PinDots n={digits.length} bad={message?.bad ?? false} />
      <p className={held || message?.bad ? "pin-message loss" : "pin-message muted"} aria-live="polite">
        {held
          ? t("Terlalu banyak salah. Papan angka ditahan {time}.", { time: holdDurationText(left) })
          : (message?.text ?? t("Masukkan PIN untuk membuka ZUV"))}
      </p>
      <fieldset className="pin-pad" aria-label={t("Papan angka PIN")}>
        {DIGITS.map(digit)}
        {pin.cfg.bio && pin.bioAvailable ? (
          <Key label={t("Buka dengan Touch ID")} onPress={() => void pad.recognise()}>
            <Icon name="fingerprint" />
          </Key>
        ) : (
          <span />
        )}
        {digit("0")}
        <Key label={t("Hapus angka terakhir")} off={held || digits === ""} onPress={() => pad.press("del")}>
          <Icon name="backspace" />
        </Key>
      </fieldset>
      <Button kind="quiet" onClick={onForgot}>
        {t("Lupa PIN?")}
      </Button>
    </>
  );
}

/**
 * Without `off` the key can be pressed. The fingerprint key passes none, because recognise also
 * works during a hold.
 */
function Key(props: { label: string; off?: boolean; onPress(): void; children: ReactNode }) {
  return (
    <Tip text={props.label} named>
      <button
        type="button"
        className="pin-key pin-key-quiet"
        aria-label={props.label}
        disabled={props.off}
        onClick={props.onPress}
      >
        {props.children}
      </button>
    </Tip>
  );
}

/**
 * Resets nothing itself: it only shows which file has to be deleted by hand.
 */
function PinForgotView({ file, titleId, onBack }: { file: string; titleId: string; onBack(): void }) {
  return (
    <>
      <h2 id={titleId}>{t("Atur ulang PIN")}</h2>
      <p className="pin-forgot">
        {t(
          "Lupa PIN? PIN hanya bisa dihapus dari luar ZUV: tutup ZUV, lalu hapus berkas di bawah ini. Setelah itu ZUV terbuka tanpa PIN, dan pengaturan kunci kembali ke bawaan.",
        )}
      </p>
      <code className="pin-file copyable">{file}</code>
      <Button onClick={onBack}>{t("Kembali ke PIN")}</Button>
    </>
  );
}

/** What goes on behind the lock, on all accounts: only the view is locked. */
function StillRunning({ pin }: { pin: PinView }) {
  const { status, accounts } = useApp();
  const total = accounts.length;
  // An account can be online and still have no broker. It isn't counted here, and a single one
  // gets its own text below.
  const online = accounts.filter(hasBroker).length;
  // An account that has no last report adds zero: 2, none and 3 make 5.
  const positions = accounts.reduce((sum, { last }) => sum + (last?.positions ?? 0), 0);
  // After a failed start the usual lines would be untrue, so one warning takes the place of the
  // whole list.
  if (status?.startFailed) {
    return (
      <ul className="pin-running">
        <li data-off>{t("ZUV tidak bisa mulai: Pantau, Tim Trading AI, dan alert tidak berjalan")}</li>
      </ul>
    );
  }
  return (
    <ul className="pin-running" aria-label={t("Tetap berjalan")}>
      <li data-off={online === 0 || undefined}>
        {total > 1
          ? t("{online} dari {total} akun terhubung", { online, total })
          : online > 0
            ? t("EA terhubung")
            : accounts.some((account) => account.online)
              ? t("MT5 terputus dari broker")
              : t("EA belum terhubung")}
      </li>
      {positions > 0 && <li>{t("{n} posisi terbuka", { n: positions })}</li>}
      <li>{t("Pantau, Tim Trading AI, dan alert tetap berjalan")}</li>
      {pin.cfg.aiOrders === "hold" && (
        <li data-off>
          {t(
            "Order baru dari AI ditahan sampai dibuka; menutup, membatalkan, mengubah TP, dan merapatkan stop tetap bisa",
          )}
        </li>
      )}
    </ul>
  );
}

/** Covers the window until the PIN is given. */
export function PinLockScreen({ pin }: { pin: PinView }) {
  // Both views put this id on their heading, so the dialog has a name whichever of them is shown.
  const titleId = useId();
  const [forgot, setForgot] = useState(false);
  const layer = useRef<HTMLDivElement>(null);
  const card = useRef<HTMLDivElement>(null);
  useFocusTrap(layer);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the button that had the focus disappeared with the earlier view
  useEffect(() => card.current?.focus(), [forgot]);
  return (
    <div
      ref={layer}
      className="pin-lock"
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      tabIndex={-1}
      {...AI_DENY}
    >
      <div ref={card} className="pin-card" tabIndex={-1}>
        {forgot ? (
          <PinForgotView file={pin.file} titleId={titleId} onBack={() => setForgot(false)} />
        ) : (
          <PinEntry pin={pin} titleId={titleId} onForgot={() => setForgot(true)} />
        )}
      </div>
      <StillRunning pin={pin} />
    </div>
  );
}
