/*
 * Shows the default risk limits, lets the user edit them and saves them through the main process.
 * `RiskLimitsSection` loads the limits once and hands them to `LimitsForm`, which lays the typed,
 * unsent changes over them. Submitting turns the texts into limits and looks for accounts that
 * these would loosen; if there are some, the save waits in `asked` for a yes. After a save the new
 * limits go back up to the section and the typed changes are emptied, so the form shows what is
 * now in force. The smaller components draw single fields or notes and report changes upwards
 * without keeping any themselves.
 */
import { type FormEvent, Fragment, type ReactNode, useEffect, useMemo, useState } from "react";
import { flushSync } from "react-dom";
import { FOREIGN_POSITIONS_HINT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";
import { wibDayStart } from "../../shared/wib.ts";
import { countedSince } from "../account/counted-since.ts";
import { useOwnMoney } from "../account/own-money.tsx";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { localClock } from "../base/format.ts";
import { numberText, typedNumber } from "../base/numbers.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { focusAlong, pathOf } from "../base/widgets/focus.ts";
import { MomentInput } from "../base/widgets/moment-input.tsx";
import { Toggle } from "../base/widgets/toggle.tsx";
import { toggled } from "../base/widgets/toggled.ts";
import { limitPlace, ownLimitPlace } from "../slip/to-limit.ts";
import { marketRows } from "../symbols/rows.ts";
import { useDayLossNote } from "./day-loss.ts";
import { keptElsewhere, type Loosened, loosenedAccounts } from "./loosened-elsewhere.ts";
import { NotInForce } from "./not-in-force.tsx";
import {
  changesText,
  isRefused,
  limitNames,
  limitsOf,
  type RiskForm,
  riskErrorText,
  riskFields,
  riskForm,
  type TypedLimits,
  typedLimits,
  WHOLE_DAY,
  withTyped,
} from "./risk-form.ts";
import { SettingsQuestion, SettingsSection } from "./section.tsx";
import { LimitsSaved, OldLimits, type OwnKept, Unkept, useOldLimits } from "./unreached-orders.tsx";
import { useAccountRisk } from "./use-account-risk.ts";
import { useLeft } from "./use-left.ts";
import { useSettings } from "./use-settings.ts";

/** Whoever has typed a limit may think that it holds: it is there after a restart too, and says that it isn't saved. */
const unsentLimits = new Unsent("limits", typedLimits);

/**
 * Outside the component, so that `useTool` gets the same object at every render.
 */
const MARKET_WATCH = { market_watch_only: true, limit: 5000 };

/** The limits of every account that has none of its own. What one of them refuses leads to its field here. */
export function RiskLimitsSection() {
  const { accounts } = useApp();
  // What the active account has of its own: these default limits don't hold there.
  const own = useAccountRisk()?.override ?? {};
  // With a single account that has no limits of its own, these are simply its limits, and the
  // title and text say so. A second account or one own limit makes them defaults.
  const areDefaults = accounts.length > 1 || Object.keys(own).length > 0;
  // Undefined until loaded. The form isn't mounted before that, so it never has to work without
  // limits.
  const [limits, setLimits] = useState<RiskLimits>();
  const [error, setError] = useState<string>();
  // Runs once, when the section appears. Later values come from `onSaved`, which is this same
  // setter.
  useEffect(() => {
    void windowApi.riskGet().then((answer) => (answer.ok ? setLimits(answer.data) : setError(answer.error)));
  }, []);
  return (
    <SettingsSection
      id="risk-limits"
      title={areDefaults ? t("Batas risiko bawaan") : t("Batas risiko")}
      ai={aiConfirm("risk")}
    >
      {limits && (
        <>
          <p>
            {areDefaults &&
              `${t("Berlaku di tiap akun, kecuali batas yang diatur sendiri di akun itu (di bagian Akun MT5). Dihitung per akun, tidak ada batas gabungan.")} `}
            {!areDefaults && `${t("Akun yang tersambung nanti juga memakai batas ini.")} `}
            {t(
              "Berlaku untuk setiap order dari aplikasi, AI Chat, dan Claude. Kosongkan kolom opsional untuk tanpa batas. Perubahan berlaku begitu disimpan.",
            )}
          </p>
          <LimitsForm limits={limits} own={own} onSaved={setLimits} />
        </>
      )}
      {!limits && (error ? <ErrorText>{error}</ErrorText> : <p className="muted">{t("Memuat…")}</p>)}
    </SettingsSection>
  );
}

interface LimitsFormProps {
  /**
   * The limits in force as last loaded or saved, not what stands in the fields.
   */
  limits: RiskLimits;
  /**
   * The limits that the active account sets for itself. A key that is present with null means that
   * the account has no such limit, which differs from a missing key.
   */
  own: RiskOverride;
  /**
   * Gets the limits as they are after the save, which need not equal those that were sent.
   */
  onSaved(limits: RiskLimits): void;
}

/**
 * Keeps only the typed changes as state and works out the whole form from them at each render. A
 * field that nobody touched therefore follows `limits` when these change.
 */
function LimitsForm({ limits, own, onSaved }: LimitsFormProps) {
  // These limits are no account's.
  const [typed, setTyped] = useUnsent<TypedLimits>(unsentLimits, () => ({}), "");
  const saved = riskForm(limits);
  // With only "0,5" typed as the lot, every other field still shows its saved value.
  const form = withTyped(saved, typed);
  // Compares texts, not numbers: "0,10" over a saved "0,1" counts as changed, while typing "0,1"
  // again doesn't. `withTyped` starts from the saved form and so keeps the order of the keys,
  // which this comparison needs.
  const isChanged = JSON.stringify(form) !== JSON.stringify(saved);
  const isLeft = useLeft(typed, isChanged);
  const { limitsSaved } = useSettings();
  const ownMoney = useOwnMoney();
  const old = useOldLimits();
  const { accounts, active } = useApp();
  const dayLossNote = useDayLossNote(accounts.length > 1);
  // Undefined until a save is answered. With `error` it was refused; without, it was saved, and
  // `own` and `elsewhere` tell where the new limits don't apply.
  const [outcome, setOutcome] = useState<{ error?: string; own?: OwnKept; elsewhere?: string }>();
  /** The limits that wait for their user's yes, since they loosen other accounts as well, or were typed earlier. */
  const [asked, setAsked] = useState<{ wanted: RiskLimits; loosened: Loosened[]; isLeft: boolean; from: Element[] }>();
  // Merges field by field: a typed lot stays when the spread is typed next. Closing the question
  // here matters, as it holds limits worked out before this change, and a yes would save those.
  const change = (changed: TypedLimits) => {
    setTyped(withTyped(typed, changed));
    // What is typed now isn't saved, nor was it asked about.
    setOutcome(undefined);
    setAsked(undefined);
  };

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const wanted = limitsOf(form);
    // Taken before the wait and before the submit button is hidden, since the focus may be
    // elsewhere by then.
    const from = pathOf(document.activeElement);
    // What will be refused loosens nothing.
    const loosened = isRefused(wanted) ? [] : await loosenedAccounts(accounts, active?.key, limits, wanted, isLeft);
    // Limits that will be refused take this way too: the main process names the fields, and `save`
    // shows that as the error.
    if (loosened.length === 0) return save(wanted);
    // Removes the result of an earlier save, which would otherwise stand beside the question.
    setOutcome(undefined);
    setAsked({ wanted, loosened, isLeft, from });
  };
  const endAsking = () => {
    // The submit button is hidden while the question is open and can't take the focus. Rendering
    // at once brings it back before the next line runs.
    flushSync(() => setAsked(undefined));
    // `asked` is still the value of this render, so the path is there although the state has just
    // been emptied.
    focusAlong(asked?.from ?? []);
  };
  const save = async (wanted: RiskLimits) => {
    setAsked(undefined);
    const answer = await windowApi.riskSave(wanted);
    // Returns before anything typed is cleared, so that the user can correct it. The typed texts
    // go along because a "1.000" needs a hint that the error alone doesn't give.
    if (!answer.ok) return setOutcome({ error: riskErrorText(answer.error, Object.values(form.numbers)) });
    // If the answer brings no limits, the old ones stand in, and nothing counts as new below.
    const { data: now = limits } = answer;
    // Compared as JSON because the allowed symbols are an array, and two arrays with the same
    // content are not equal by `!==`.
    const isNew = (limit: keyof RiskLimits) => JSON.stringify(limits[limit]) !== JSON.stringify(now[limit]);
    const keepsOwn = (Object.keys(own) as (keyof RiskOverride)[]).some(isNew);
    const elsewhere = await keptElsewhere(accounts, active?.key, isNew);
    // Needed only if a changed limit is one that the active account sets for itself. With lot and
    // spread changed and an own lot there, `butNew` names the spread alone.
    const kept = keepsOwn ? { butNew: limitNames((limit) => isNew(limit) && !(limit in own)) } : undefined;
    setOutcome({ own: kept, elsewhere });
    onSaved(now);
    // From here on the fields show the saved limits again, and `isChanged` becomes false.
    setTyped({});
    limitsSaved();
  };
  // Joins up to three notes for a field: its own one, the limit of the active account in its
  // place, and that the typed value isn't in force yet. Without any of them it gives undefined, so
  // the field gets no hint instead of an empty one. `in` is used because an own limit may be null.
  const noteOf = (field: keyof typeof form.numbers, note: ReactNode) => {
    const isNew = form.numbers[field] !== saved.numbers[field];
    if (!note && !(field in own) && !isNew) return undefined;
    return (
      <>
        {note} {field in own && <OwnLimit field={field} limit={own[field]} />}{" "}
        {isNew && <NotInForce now={saved.numbers[field]} />}
      </>
    );
  };
  // The messages beside the button exclude each other: saved, refused, changed but not saved, or
  // old limits lost. The last two need `outcome` to be empty, which `change` sees to.
  return (
    <form className="settings-form" onSubmit={(event) => void submit(event)}>
      <div className="settings-fields">
        {riskFields.map(([field, { label, optional, inUsd }]) => (
          <Fragment key={field}>
            {field === "news_block_minutes" && <TradingHours form={form} saved={saved} onChange={change} />}
            <Field
              id={limitPlace(field)}
              label={t(label)}
              hint={noteOf(
                field,
                field === "max_assistant_entries"
                  ? t("Yang terbuka atau menunggu pada saat yang sama, bukan per hari.")
                  : inUsd && ownMoney(typedNumber(form.numbers[field])),
              )}
            >
              {(control) => (
                <input
                  {...control}
                  inputMode="decimal"
                  autoComplete="off"
                  placeholder={optional && t("Tanpa batas")}
                  data-risk-lot={field === "max_lot_per_order" || undefined}
                  value={form.numbers[field]}
                  onChange={(event) => change({ numbers: { [field]: event.target.value } })}
                />
              )}
            </Field>
          </Fragment>
        ))}
      </div>
      <p className="settings-hint">{dayLossNote}</p>
      <p className="settings-hint">{t("Risiko per order dihitung dari jarak ke SL. Komisi di luar itu.")}</p>
      <p className="settings-hint">
        {t("Order yang sudah menunggu di broker tetap bisa terisi di luar jam order baru dan selama jeda berita.")}
      </p>
      <p className="settings-hint">
        {t(
          "Bila harga memburuk lebih dari deviasi ini sejak Anda mengklik, order tidak dikirim. Sejak order berangkat dari MT5, brokerlah yang menjaganya. Di harga dengan dua desimal, 100 point adalah 1,00.",
        )}
      </p>
      <AllowedSymbols
        saved={limits.allowed_symbols}
        chosen={form.symbols}
        onChange={(symbols) => change({ symbols })}
      />
      <Toggle
        id={limitPlace("manage_foreign_positions")}
        checked={form.foreign}
        onChange={(foreign) => change({ foreign })}
        label={t("Kelola juga entry manual dan milik EA lain")}
        hint={
          <>
            {t(FOREIGN_POSITIONS_HINT)}{" "}
            {t("EA juga punya batasnya sendiri (Max lot per order, Max open entries); yang lebih ketat yang berlaku.")}{" "}
            {form.foreign !== saved.foreign && <NotInForce />}
          </>
        }
      />
      <div
        className="settings-actions"
        data-stays={isChanged || outcome !== undefined || undefined}
        {...aiConfirm("risk", changesText(saved, form) || undefined)}
      >
        {asked && (
          <SettingsQuestion
            yes={asked.loosened.length > 1 ? t("Simpan untuk semua akun itu") : t("Simpan batas risiko")}
            onYes={() => {
              // Closes the question and returns the focus first, as the save takes a while and
              // would leave the focus on a button that is gone.
              endAsking();
              // Saves exactly the limits that the question was about, not a new reading of the
              // form.
              void save(asked.wanted);
            }}
            onCancel={endAsking}
          >
            <LoosenedAccounts loosened={asked.loosened} isLeft={asked.isLeft} />
          </SettingsQuestion>
        )}
        <Button kind="main" type="submit" hidden={asked !== undefined}>
          {t("Simpan batas risiko")}
        </Button>
        {outcome && !outcome.error && <LimitsSaved old={old} own={outcome.own} elsewhere={outcome.elsewhere} />}
        {!outcome && isChanged && <span className="warn">{t("Perubahan ini belum disimpan dan belum berlaku.")}</span>}
        {!outcome && !isChanged && limits.unseen && (
          <span className="warn">{t("Batas yang lama hilang: order baru menunggu sampai Anda menyimpan ini.")}</span>
        )}
        {outcome?.error && <ErrorText>{outcome.error}</ErrorText>}
        <Unkept />
      </div>
      {(!outcome || outcome.error) && <OldLimits old={old} />}
    </form>
  );
}

function LoosenedAccounts({ loosened, isLeft }: { loosened: readonly Loosened[]; isLeft: boolean }) {
  // Accounts with the same change share one sentence. If A and B are loosened alike and C
  // differently, there are two: one naming "A, B" and one naming C. The text of the change is the
  // key for this, so it has to match to the letter.
  const changes = [...new Set(loosened.map(({ limits }) => limits))];
  // The empty array makes `flatMap` drop the accounts with another change.
  const accountsWith = (change: string) => loosened.flatMap(({ label, limits }) => (limits === change ? label : []));
  return (
    <>
      {changes.map((limits) => (
        <b key={limits}>
          {t("Akun {accounts} jadi lebih longgar: {limits}.", {
            accounts: accountsWith(limits).join(", "),
            limits,
          })}{" "}
        </b>
      ))}
      {isLeft && t("Yang diisi sebelumnya dan belum disimpan ikut berlaku.")}
      {loosened.map(
        ({ key, label, armed }) =>
          armed && (
            <span key={key}>
              <br />
              {t("Yang sudah disetel di akun {label} ikut bisa mengirim order sampai batas ini: {what}.", {
                label,
                what: armed,
              })}
            </span>
          ),
      )}
      <br />
      <a href="#/pengaturan/akun">{t("Atur batas untuk satu akun saja")}</a>
    </>
  );
}

/** Beside a default limit: what holds on the active account in its place, and the way there. */
function OwnLimit({ field, limit = null }: { field: string; limit?: number | null }) {
  // Without an active account the link has no address and is plain text.
  const { active } = useApp();
  // An own limit of null has no number to show and is told as no limit.
  const text = numberText(limit) || t("Tanpa batas");
  return (
    <a href={active && `#/pengaturan/akun/${ownLimitPlace(field, active.key)}`}>
      {t("Akun aktif punya batas sendiri: {text}", { text })}
    </a>
  );
}

interface TradingHoursProps {
  /**
   * What stands in the fields now, the typed changes included.
   */
  form: RiskForm;
  saved: RiskForm;
  /**
   * Gets only the hour that changed; the other one is kept when the form merges it.
   */
  onChange(change: TypedLimits): void;
}

/** A time of the day in WIB by this computer's clock. */
const onComputer = (wib: string): string => localClock(wibDayStart(Date.now()) + Date.parse(`1970-01-01T${wib}Z`));

function TradingHours({ form, saved, onChange }: TradingHoursProps) {
  const { from, to } = form;
  // The hours by this computer's clock need both times, as an empty one would make an invalid date
  // in `onComputer`. Two equal hours are no range and have a note of their own below.
  const isElsewhere = from !== "" && to !== "" && from !== to && countedSince(wibDayStart(Date.now())) !== "";
  // One changed hour is enough, since both are saved as a single limit such as "22:00-06:00".
  const isChanged = form.from !== saved.from || form.to !== saved.to;
  return (
    <fieldset className="field">
      <legend>{t("Jam order baru (WIB)")}</legend>
      <div className="settings-hours">
        <MomentInput
          id={limitPlace("trading_hours_wib")}
          type="time"
          aria-label={t("Jam order baru: dari")}
          value={form.from}
          onChange={(event) => onChange({ from: event.target.value })}
        />
        –
        <MomentInput
          type="time"
          aria-label={t("Jam order baru: sampai")}
          value={form.to}
          onChange={(event) => onChange({ to: event.target.value })}
        />
      </div>
      {isElsewhere && (
        <p className="settings-hint">
          {t("Di komputer ini: {from}–{to}.", { from: onComputer(from), to: onComputer(to) })}
        </p>
      )}
      {form.from && form.from === form.to && (
        <p className="settings-hint" role="status">
          {form.from === WHOLE_DAY
            ? t("Dua jam yang sama berarti sepanjang hari: tidak ada jam yang ditutup.")
            : t("Isi dua jam yang berbeda, atau kosongkan keduanya untuk sepanjang hari.")}
        </p>
      )}
      {isChanged && <NotInForce now={[saved.from, saved.to].filter(Boolean).join("–")} />}
    </fieldset>
  );
}

interface AllowedSymbolsProps {
  /**
   * The symbols in force, which decide whether the note about unsaved changes is shown.
   */
  saved: string[];
  /**
   * The symbols ticked in the form.
   */
  chosen: string[];
  onChange(symbols: string[]): void;
}

/** Those that are saved and those of Market Watch, whichever account they came from. */
function AllowedSymbols({ saved, chosen, onChange }: AllowedSymbolsProps) {
  const { connected } = useApp();
  const { data } = useTool("list_symbols", MARKET_WATCH, 0, connected);
  // Saved symbols are listed even without an answer from the tool, so they can be unticked while
  // nothing is connected. With XAUUSD saved and EURUSD and XAUUSD watched, the set leaves one of
  // each.
  const symbols = useMemo(() => {
    const watched = marketRows(data?.symbols ?? [], data?.suffix_guess ?? "").map(({ base }) => base);
    // The spread makes a new array, so sorting doesn't reorder the saved limits.
    return [...new Set([...saved, ...watched])].sort();
  }, [saved, data]);
  return (
    <fieldset id={limitPlace("allowed_symbols")}>
      <legend>{t("Simbol yang boleh ditradingkan asisten")}</legend>
      <div className="settings-symbols">
        {symbols.map((symbol) => (
          <label key={symbol}>
            <input
              type="checkbox"
              checked={chosen.includes(symbol)}
              onChange={() => onChange(toggled(chosen, symbol))}
            />
            {symbol}
          </label>
        ))}
      </div>
      {saved.join() !== chosen.join() && <NotInForce now={saved.join(", ")} />}
      {!connected && <p className="settings-hint">{t("Hubungkan EA untuk melihat simbol lain dari Market Watch.")}</p>}
    </fieldset>
  );
}
