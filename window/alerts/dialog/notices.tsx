/*
 * Draws the notification part of the alert dialog: a checkbox line for each way of being told,
 * with further controls that show once a way is ticked. The choices live in the `form` that comes
 * in through the props; a tick or a typed word goes out through `change`, and the next render
 * shows the result. What can be ticked also hangs on the Telegram status and on whether a copy in
 * the expert is offered. Nothing is checked here: `readForm` later refuses a form without any way.
 */
import type { ReactNode } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { TelegramStatus } from "../../../shared/telegram.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { AI_DENY, type AiMark } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { StatusChip } from "../../base/widgets/status-chip.tsx";
import { playAlertSound } from "../../sound/alert-sound.ts";
import { SymbolNotAllowedNote } from "../../symbols/allow-symbol.tsx";
import { OnlySimulates } from "../../team/only-simulates.tsx";
import { OrdersWait } from "../../team/orders-wait.tsx";
import { WordsHeeded } from "../../team/words-heeded.tsx";
import { type AlertNotify, DEFAULT_ALERT_NOTIFY, mayRepeatCase, opensCaseWhile } from "../records.ts";
import { ALERT_REPEAT_CHOICES, ALERT_SOUND_CHOICES, worded } from "../words.ts";
import { Section, type SectionProps } from "./sections.tsx";

/**
 * The empty value means no sound, and the checkbox already sets that. In the list it would untick
 * the way and take the list itself away.
 */
const SOUNDS = ALERT_SOUND_CHOICES.filter(({ value }) => value !== "");
const TEAM_REQUEST_LENGTH = 300;

interface WayProps {
  label: string;
  on: boolean;
  disabled?: boolean;
  /**
   * Spread onto the element around the whole line, so it spans the children as well as the
   * checkbox.
   */
  ai?: AiMark;
  onChange(on: boolean): void;
  /** What belongs to it, in the same line. */
  children?: ReactNode;
}

/**
 * The children stand outside the label, so that a click on a list or button among them doesn't
 * toggle the checkbox.
 */
const Way = ({ label, on, disabled, ai, onChange, children }: WayProps) => (
  <div className="al-way" {...ai}>
    <label>
      <input type="checkbox" checked={on} disabled={disabled} onChange={(event) => onChange(event.target.checked)} />
      {label}
    </label>
    {children}
  </div>
);

interface NoticesProps extends SectionProps {
  /**
   * While this is undefined, the Telegram line is disabled and shows the chip, not the link to the
   * settings.
   */
  telegram: TelegramStatus | undefined;
  /**
   * False only hides the line: `eaCopy` stays in the form as it was.
   */
  eaCopyOffered: boolean;
  onSettings(): void;
}

/**
 * Compares with false, so that an unknown status counts as not ready: undefined gives false, and
 * `soon: false` with `present: true` gives true.
 */
export const telegramReady = (status: TelegramStatus | undefined): boolean => status?.soon === false && status.present;

/**
 * The two hints about the team's case go by the main condition's `op` and the notify choices;
 * extra conditions play no part in them.
 */
export function Notices(props: NoticesProps) {
  const { form, choices, change, telegram, eaCopyOffered, onSettings } = props;
  const { notify, eaCopy, expiry } = form;
  // An undefined `team` is unticked, while an empty one is ticked with its text cleared, so the
  // input stays while its user retypes. `readForm` turns a blank request into undefined.
  const { toast, sound, seconds, system, team } = notify;
  // Passes on a whole `notify`, as a bare patch would lack the other ways. A patch of `team:
  // undefined` still overrides the old request, which is how unticking removes it.
  const set = (patch: Partial<AlertNotify>) => change({ notify: { ...notify, ...patch } });
  // Only masks the tick: `notify.telegram` keeps what was chosen, and `readForm` drops it from the
  // alert if no bot is ready.
  const ready = telegramReady(telegram);
  const isHere = choices.account === useAccountKey();
  const chooseSound = (sound: string) => {
    // Plays the argument, not `notify.sound`, which holds the earlier choice until the next
    // render.
    set({ sound });
    playAlertSound(sound, 0);
  };
  // Ticking the sound or the team again starts from the default sound or the proposed request,
  // since unticking has dropped what was there.
  return (
    <Section legend={t("Notifikasi")}>
      <div>
        <Way label={t("Pemberitahuan di dalam aplikasi")} on={toast} onChange={(toast) => set({ toast })} />
        <Way
          label={t("Suara")}
          on={sound !== ""}
          onChange={(on) => set({ sound: on ? DEFAULT_ALERT_NOTIFY.sound : "" })}
        >
          {sound && (
            <>
              <Select label={t("Pilihan suara")} value={sound} options={worded(SOUNDS)} onChange={chooseSound} />
              <Select
                label={t("Lama suara")}
                value={seconds}
                options={worded(ALERT_REPEAT_CHOICES)}
                onChange={(seconds) => set({ seconds })}
              />
              <Button small onClick={() => playAlertSound(sound, 0)}>
                {t("Coba")}
              </Button>
            </>
          )}
        </Way>
        <Way label={t("Notifikasi sistem (macOS / Windows)")} on={system} onChange={(system) => set({ system })} />
        <Way
          label="Telegram"
          on={ready && notify.telegram}
          disabled={!ready}
          onChange={(telegram) => set({ telegram })}
        >
          {telegram?.soon !== false && <StatusChip tone="off" text={t("Segera hadir")} />}
          {telegram?.soon === false && !ready && (
            <button type="button" className="link" onClick={onSettings}>
              {t("Atur bot Telegram di Pengaturan")}
            </button>
          )}
        </Way>
        <Way
          label={t("Buka peluang Tim Trading AI")}
          ai={AI_DENY}
          on={team !== undefined}
          onChange={(on) => set({ team: on ? t("Alert ini terpicu: cari setup, eksekusi bila layak") : undefined })}
        />
        {team !== undefined && (
          <>
            <LimitedInput
              className="al-team"
              most={TEAM_REQUEST_LENGTH}
              aria-label={t("Permintaan untuk tim saat alert terpicu")}
              placeholder={t("Apa yang harus dicari tim saat alert ini terpicu")}
              value={team}
              onChange={(event) => set({ team: event.target.value })}
              {...AI_DENY}
            />
            {isHere && <SymbolNotAllowedNote symbol={choices.symbol} />}
            <OrdersWait request={team} />
            <WordsHeeded said={[team]} />
            {opensCaseWhile({ op: form.main.op, notify }) && (
              <p className="al-hint">
                {t("Kalau kondisinya sudah terpenuhi saat disimpan, alert menunggu sampai sempat tidak terpenuhi.")}
              </p>
            )}
            {mayRepeatCase({ trigger: form.trigger, op: form.main.op, notify }) && (
              <p className="al-hint">
                {t(
                  "Setelah peluangnya punya order, yang berikutnya dibuka hanya bila kondisinya sempat tidak terpenuhi.",
                )}
              </p>
            )}
            <OnlySimulates account={choices.account} />
          </>
        )}
        {eaCopyOffered && (
          <Way
            label={t(
              "Pasang juga di EA MetaTrader, supaya tetap berbunyi saat aplikasi ditutup (hanya level harga, sekali)",
            )}
            on={eaCopy}
            onChange={(eaCopy) => change({ eaCopy })}
          >
            {eaCopy && expiry !== "none" && (
              <span className="al-hint">
                {t("EA tidak mengenal masa berlaku: saat aplikasi ditutup, alert di sana berbunyi juga sesudahnya.")}
              </span>
            )}
          </Way>
        )}
      </div>
    </Section>
  );
}
