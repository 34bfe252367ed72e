/*
 * Edits one account: its name, colour and own risk limits, with buttons to make it active or
 * remove it. Name and limits wait as unsent input until the form is submitted, while a colour is
 * sent as soon as it is picked. Submitting first checks whether limits would get looser; if so, a
 * question appears and saving waits for its yes. `save` answers with an error text or undefined,
 * and that ends up in `outcome`, which decides the notes beside the buttons. `OwnLimits` draws the
 * limit fields and passes changed forms up; `Forget` handles the removal.
 */
import { type FormEvent, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { locale, type Phrase, t } from "../../shared/i18n/t.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { AccountView } from "../../shared/status.ts";
import { maskLogin } from "../account/account.ts";
import { armedText } from "../account/armed.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useOwnMoney } from "../account/own-money.tsx";
import { alertsWaitingOn, pauseAlertsOf } from "../alerts/store.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { typedNumber } from "../base/numbers.ts";
import { useUnsent } from "../base/state/unsent.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { focusAlong, pathOf } from "../base/widgets/focus.ts";
import { LimitedInput } from "../base/widgets/limited-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { Toggle } from "../base/widgets/toggle.tsx";
import { requireRiskPin } from "../pin/state.ts";
import { ownLimitPlace } from "../slip/to-limit.ts";
import { forgetTypedName, useTypedName } from "./account-name.ts";
import { useDayLossNote } from "./day-loss.ts";
import { NotInForce } from "./not-in-force.tsx";
import {
  followedForm,
  isChanged,
  isEaOutdated,
  LATEST_EA_VERSION,
  loosenedUnseen,
  type OwnField,
  type OwnForm,
  ownFields,
  ownForm,
  ownLimits,
  ownText,
  unsentOwnLimits,
} from "./own-limits.ts";
import { limitNames, riskErrorText } from "./risk-form.ts";
import { SettingsQuestion } from "./section.tsx";
import { LimitsSaved, OldLimits, Unkept, useOldLimits } from "./unreached-orders.tsx";
import { useLeft } from "./use-left.ts";
import { useSettings } from "./use-settings.ts";

/** By the number that is stored. */
const ACCOUNT_COLOURS = [
  "Biru",
  "Zaitun",
  "Ungu",
  "Emas",
  "Merah muda",
  "Jingga",
  "Hijau",
  "Sian",
  "Anggur",
  "Kuning tua",
] as const satisfies Phrase[];

/** An account's name, colour and own limits. */
export function AccountForm({ a, isActive }: { a: AccountView; isActive: boolean }) {
  const { setActive } = useApp();
  const { limitSaves, limitsSaved } = useSettings();
  const { name, isRenamed, rename } = useTypedName(a);
  // Undefined until the stored limits have been read. It is kept by account in `unsentOwnLimits`,
  // where `AccountCard` looks for unsaved input too.
  const [limits, setLimits] = useUnsent(unsentOwnLimits, () => undefined, a.key);
  // Undefined means nothing has been saved or refused since the last typing. An object without an
  // error means saved, one with an error means refused.
  const [outcome, setOutcome] = useState<{ error?: string }>();
  const numbersHidden = useHideAccountNumbers();
  const old = useOldLimits(a.key);
  const isUnsaved = limits !== undefined && isChanged(limits);
  const isLeft = useLeft(limits, isUnsaved);
  /** The limits that would get looser, for as long as the user is asked about them. */
  const [loosened, setLoosened] = useState<{ limits: string; isLeft: boolean; from: Element[] }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after each save of the default limits
  useEffect(() => {
    void windowApi.riskAccountGet(a.key).then((answer) => {
      if (!answer.ok) return setOutcome({ error: answer.error });
      const { data } = answer;
      // What is already in the form is kept and goes through `followedForm` with the new data;
      // only a first reading starts from the stored limits. Without data the form stays as it was.
      if (data) setLimits((before) => (before ? followedForm(before, data) : ownForm(data)));
    });
  }, [a.key, limitSaves]);

  /** Answers why the name or the limits could not be saved. */
  const save = async (): Promise<string | undefined> => {
    // The name goes first and isn't taken back when the limits fail after it, so an error about
    // the limits can follow a name that was saved.
    if (isRenamed) {
      // A name of nothing but spaces is trimmed to nothing and sent as null, which leaves the
      // account without an alias.
      const named = await windowApi.accountUpdate(a.key, { alias: name.trim() || null });
      if (!named.ok) return named.error;
    }
    // Ends here when only the name was changed, so no PIN is asked for that.
    if (!limits || !isChanged(limits)) return undefined;
    // The typed limits are checked before the PIN is asked, so a wrong entry is told without it.
    const wanted = ownLimits(limits);
    if ("error" in wanted) return wanted.error;
    if (!(await requireRiskPin())) return t("Masukkan PIN untuk mengubah batas risiko.");
    const saved = await windowApi.riskAccountSave(a.key, wanted.own);
    // The prefix tells which half failed, as the name may have been saved just before.
    if (!saved.ok) return t("Batas risiko: {error}", { error: riskErrorText(saved.error) });
    // The form starts again from what was stored, not from what was typed.
    if (saved.data) setLimits(ownForm(saved.data));
    limitsSaved();
    return undefined;
  };
  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const looser = isUnsaved && loosenedUnseen(limits, isLeft);
    // Nothing gets looser, so it is saved at once. A save without an error still sets an object
    // here, and that is what shows the saved note.
    if (!looser) return setOutcome({ error: await save() });
    setOutcome(undefined);
    // The focused element is noted before the question hides the submit button, so that
    // `endAsking` can bring the focus back.
    setLoosened({ limits: looser, isLeft, from: pathOf(document.activeElement) });
  };
  const endAsking = () => {
    // The question has to be gone from the page before the focus moves: until that render the
    // submit button is still hidden and can't take it. `loosened` below is still the value of the
    // earlier render, so its `from` can be read after the reset.
    flushSync(() => setLoosened(undefined));
    focusAlong(loosened?.from ?? []);
  };
  /** What is typed now isn't saved, nor was it asked about. */
  const typing = () => {
    setOutcome(undefined);
    setLoosened(undefined);
  };
  const recolour = async (color: number) => {
    // Only a refusal is reported. The checked colour comes from `a.color`, so it moves when the
    // account's data does, and a refused one leaves the old colour checked.
    const answer = await windowApi.accountUpdate(a.key, { color });
    if (!answer.ok) setOutcome({ error: answer.error });
  };

  return (
    <form className="settings-form" onSubmit={(event) => void submit(event)}>
      {a.online && isEaOutdated(a.ea) && <OutdatedEa version={a.ea} />}
      <Field label={t("Nama tampilan")}>
        {(control) => (
          <LimitedInput
            {...control}
            most={24}
            placeholder={t("Kosong = {login}", { login: numbersHidden ? maskLogin(a.login) : a.login })}
            autoComplete="off"
            spellCheck={false}
            value={name}
            onChange={(event) => {
              rename(event.target.value);
              typing();
            }}
          />
        )}
      </Field>
      <fieldset>
        <legend>{t("Warna akun")}</legend>
        <div className="account-card-colours">
          {ACCOUNT_COLOURS.map((colour, i) => (
            <input
              key={colour}
              type="radio"
              name={`colour-${a.key}`}
              className={`acct-c${i}`}
              title={t(colour)}
              aria-label={t(colour)}
              checked={a.color === i}
              onChange={() => void recolour(i)}
            />
          ))}
        </div>
      </fieldset>
      <OwnLimits
        account={a.key}
        form={limits}
        isActive={isActive}
        figures={a.last}
        onChange={(form) => {
          setLimits(form);
          typing();
        }}
      />
      <div className="settings-actions" data-stays={isRenamed || isUnsaved || outcome !== undefined || undefined}>
        {loosened && (
          <SettingsQuestion
            yes={t("Simpan perubahan")}
            onYes={() => {
              // Closes the question first; how the save went is shown in its place.
              endAsking();
              void save().then((error) => setOutcome({ error }));
            }}
            onCancel={endAsking}
          >
            {loosened.isLeft ? (
              <>
                <b>
                  {t("Akun {accounts} jadi lebih longgar: {limits}.", { accounts: a.label, limits: loosened.limits })}
                </b>{" "}
                {t("Yang diisi sebelumnya dan belum disimpan ikut berlaku.")}
              </>
            ) : (
              <b>{t("Dengan batas bawaan, akun ini jadi lebih longgar: {limits}.", { limits: loosened.limits })}</b>
            )}
          </SettingsQuestion>
        )}
        <Button kind="main" type="submit" hidden={loosened !== undefined}>
          {t("Simpan perubahan")}
        </Button>
        {a.online && !isActive && <Button onClick={() => setActive(a.key)}>{t("Jadikan aktif")}</Button>}
        {!a.online && <Forget account={a.key} onRefused={(error) => setOutcome({ error })} />}
        {outcome && !outcome.error && <LimitsSaved account={a.key} old={old} />}
        {!outcome && (isRenamed || isUnsaved) && (
          <span className="warn">{t("Perubahan ini belum disimpan dan belum berlaku.")}</span>
        )}
        {outcome?.error && <ErrorText>{outcome.error}</ErrorText>}
        <Unkept account={a.key} />
      </div>
      {(!outcome || outcome.error) && <OldLimits old={old} />}
    </form>
  );
}

interface OwnLimitsProps {
  account: string;
  /**
   * Undefined while the limits are still being read; the toggle is then off and disabled.
   */
  form: OwnForm | undefined;
  isActive: boolean;
  figures: AccountView["last"];
  /**
   * Gets a whole new form each time, not a single field.
   */
  onChange(form: OwnForm): void;
}

/**
 * Keeps no input of its own: the fields show `form`, and each change goes up as a copy with one
 * part replaced. Turning the toggle off changes only `own`, so the typed texts are still there
 * when it is turned on again. A field whose text is undefined follows the default limits; one that
 * the user has emptied has a text, and so counts as filled in by the account.
 */
function OwnLimits({ account, form, isActive, figures, onChange }: OwnLimitsProps) {
  const dayLossNote = useDayLossNote();
  const ownMoney = useOwnMoney(figures);
  const own = form?.own ?? false;
  // The texts as last stored, built again from `form.risk`, to hold the typed ones against. With
  // "0.5" stored and "1" typed the two differ, and `NotInForce` is given the stored side, as that
  // still applies.
  const saved = form && ownForm(form.risk).texts;
  /** Without a text the field follows the default limits again. */
  const type = (field: OwnField, text: string | undefined) =>
    form && onChange({ ...form, texts: { ...form.texts, [field]: text } });
  return (
    <>
      <Toggle
        checked={own}
        disabled={!form}
        onChange={(next) => form && onChange({ ...form, own: next })}
        label={t("Akun ini punya batas risiko sendiri")}
        hint={!own && `${t("Memakai batas bawaan di bagian Batas risiko:")} ${limitsText(form?.risk.usual)}.`}
      />
      {form && own && (
        <>
          <div className="settings-fields">
            {ownFields.map(([field, { label, optional, inUsd }]) => (
              <Field
                key={field}
                id={ownLimitPlace(field, account)}
                label={t(label)}
                hint={
                  <>
                    {inUsd && ownMoney(typedNumber(ownText(form, field)))}{" "}
                    {form.texts[field] === undefined ? (
                      t("Mengikuti bawaan")
                    ) : (
                      <button type="button" className="link" onClick={() => type(field, undefined)}>
                        {t("Pakai bawaan lagi")}
                      </button>
                    )}{" "}
                    {form.texts[field] !== saved?.[field] && (
                      <NotInForce now={saved && ownText({ ...form, texts: saved }, field)} />
                    )}
                  </>
                }
              >
                {(control) => (
                  <input
                    {...control}
                    inputMode="decimal"
                    autoComplete="off"
                    placeholder={optional && t("Tanpa batas")}
                    value={ownText(form, field)}
                    onChange={({ target }) => type(field, target.value)}
                  />
                )}
              </Field>
            ))}
          </div>
          <p className="settings-hint">
            {t("Selebihnya mengikuti batas bawaan di Order dan risiko: {limits}", {
              limits: limitNames(
                (limit) => !ownFields.some(([field]) => field === limit) && !(limit in form.risk.override),
              ),
            })}
          </p>
          {isActive && <p className="settings-hint">{dayLossNote}</p>}
          <p className="settings-hint">{t("Risiko per order dihitung dari jarak ke SL. Komisi di luar itu.")}</p>
          <p className="settings-hint">
            {t(
              "Yang Anda isi di sini tetap milik akun ini, juga saat batas bawaan berubah. Batas di EA (Max lot per order, Max open entries) bawaannya 0, artinya tanpa batas; bila diisi, yang lebih ketat yang menang.",
            )}
          </p>
        </>
      )}
    </>
  );
}

/**
 * The default limits in a few words for the toggle's hint. While they are being read it says so.
 * The lot is written by the app's locale, so 0.5 has a decimal comma in Indonesian.
 */
function limitsText(limits: RiskLimits | undefined): string {
  if (!limits) return t("memuat…");
  const { max_lot_per_order: lot, max_assistant_entries: n } = limits;
  return t("lot {lot}, {n} entry", { lot: lot.toLocaleString(locale()), n });
}

/**
 * A null `version` comes from an EA that doesn't report one, which gets a sentence without its
 * number.
 */
function OutdatedEa({ version }: { version: string | null }) {
  const latest = LATEST_EA_VERSION;
  return (
    <p className="account-card-outdated">
      {version
        ? t("EA di akun ini versi {v}; versi terbaru {latest}.", { v: version, latest })
        : t("EA di akun ini versi lama (di bawah 1.23, belum melaporkan versinya); versi terbaru {latest}.", {
            latest,
          })}{" "}
      {t("Fitur baru bisa tidak berjalan sampai EA diperbarui.")}{" "}
      <a href="#/pengaturan/app">{t("Pasang EA terbaru")}</a>
      {t(", lalu mulai ulang MetaTrader 5.")}
    </p>
  );
}

/** Removes a disconnected account from the list, after a question that tells what ends with it. */
function Forget({ account, onRefused }: { account: string; onRefused(error: string): void }) {
  // The first press only opens the question; the removal takes a second one.
  const [asking, setAsking] = useState(false);
  // The confirming button stays disabled until this list has come or failed, so nobody agrees
  // before seeing what ends. After a failure the removal is still possible, with the error shown
  // beside it.
  const { data, error } = useTool("list_automations", { account }, 0, asking);
  // Undefined when the list has nothing for this account; the counts below then fall back to 0.
  const armed = data?.armed.find((one) => one.account === account);
  // What is paused ends as well.
  const scheduled_tasks = (armed?.scheduled_tasks ?? 0) + (armed?.paused_tasks ?? 0);
  const { team_cases = 0, guarding_cases = 0 } = armed ?? {};
  // Cases that guard an open position don't end with the removal, so they are taken out of the
  // count: of three cases with one guarding, two are told as ending and the third gets a sentence
  // of its own.
  const ending = { ...armed, scheduled_tasks, team_cases: team_cases - guarding_cases };
  // Alerts are kept apart from the automations, so they are looked up here and joined in the same
  // text. If that text is empty, the sentence about what ends is left out.
  const waiting = armedText(ending, alertsWaitingOn(account));
  const forget = async () => {
    const answer = await windowApi.accountForget(account);
    // After a refusal the account is still in the list, so its alerts and unsent input must stay
    // untouched.
    if (!answer.ok) return onRefused(answer.error);
    pauseAlertsOf(account);
    forgetTypedName(account);
    // The typed name and limits are stored by account and outlive this form. Left in place, they
    // would turn up as unsaved changes if the same account came back.
    unsentOwnLimits.forget(account);
  };
  if (!asking) {
    return (
      <Button kind="quiet" className="loss" onClick={() => setAsking(true)}>
        {t("Hapus dari daftar")}
      </Button>
    );
  }
  return (
    <>
      <Button kind="danger" disabled={!data && !error} onClick={() => void forget()} {...SINGLE_PRESS}>
        {t("Ya, hapus dari daftar")}
      </Button>
      <Button onClick={() => setAsking(false)}>{t("Batal")}</Button>
      <span className="settings-hint">
        {waiting && <b>{t("Yang masih menunggu di akun ini ikut berakhir: {what}.", { what: waiting })} </b>}
        {guarding_cases > 0 && (
          <b>
            {t(
              "Peluang Tim dengan posisi terbuka ({n}) berjalan lagi saat akun ini tersambung; tutup posisinya untuk mengakhirinya.",
              { n: guarding_cases },
            )}{" "}
          </b>
        )}
        {armed && armed.kept_by_mt5 > 0 && (
          <b>
            {t(
              "Order bersyarat yang dijaga EA di MT5 baru ditarik saat MT5 itu tersambung lagi, dan bisa terkirim sebelum itu.",
            )}{" "}
          </b>
        )}
        {error && `${error} `}
        {t(
          "Posisi dan order pending tetap ada di broker. Stop otomatis dan target grid berjalan terus selama MT5 login ke akun ini.",
        )}{" "}
        {t("Jurnal dan riwayatnya tetap tersimpan.")}
      </span>
    </>
  );
}
