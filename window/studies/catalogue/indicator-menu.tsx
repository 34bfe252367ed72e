/*
 * Shows the catalogue dialog and keeps its state: the typed text, the section, the chosen id and
 * the last message. On each render, listing turns these and the shelf into groups; the flat list
 * made from them serves selection, arrow keys and the window of drawn rows alike. The selected
 * entry is derived, not stored, so it falls back to the best one when the chosen id is no longer
 * listed. Adding and deleting go through the caller's callbacks, whose answers become the footer's
 * message.
 */
import { type KeyboardEvent, startTransition, useCallback, useEffect, useId, useMemo, useRef, useState } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Modal } from "../../base/widgets/modal.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { offeredStudies, type StudyDefinition } from "../definitions.ts";
import { MAX_STUDIES, type StudyInstance } from "../instance.ts";
import { type ChartScript, scriptOf, scriptStudyDefinition } from "../scripts/script-study.ts";
import { favouriteStudies, listing, pushRecentStudy, recentStudies, type Section } from "./entries.ts";
import { EntryDetails } from "./entry-details.tsx";
import { EntryRow } from "./entry-row.tsx";
import { emptyText, Sections } from "./sections.tsx";
import { DRAWN_ROWS, ROW_PX, useFoundRows } from "./use-found-rows.ts";
import "./indicator-menu.css";

interface IndicatorMenuProps {
  installed: readonly StudyInstance[];
  scripts: readonly ChartScript[];
  /** Of the open chart, for the sample. */
  candles: readonly Candle[];
  pair: string;
  perPair: boolean;
  /**
   * Read when the dialog mounts; a later change of this prop does not move an open dialog to
   * another section.
   */
  firstSection?: Section;
  /** The type of the study that is selected at first. */
  firstChosen?: string;
  /** Answers whether there was room for it. */
  onAdd(def: StudyDefinition): boolean;
  onPerPair(on: boolean): void;
  /** Without a script: a new one. */
  onEditScript(script?: ChartScript): void;
  /**
   * When it fails, the error in the answer is shown in the footer.
   */
  onDeleteScript(script: ChartScript): Promise<IpcResult>;
  onClose(): void;
}

function PerPairSwitch({ pair, perPair, onPerPair }: Pick<IndicatorMenuProps, "pair" | "perPair" | "onPerPair">) {
  const label = perPair
    ? t("Indikator per pair: aktif. Daftar ini hanya untuk {pair}", { pair })
    : t("Indikator per pair: mati. Daftar ini dipakai semua pair");
  return (
    <Tip text={label} named>
      <Button kind="quiet" aria-label={label} aria-pressed={perPair} onClick={() => onPerPair(!perPair)}>
        <Icon name="pin" size={16} />
        {perPair ? t("Hanya {pair}", { pair }) : t("Semua pair")}
      </Button>
    </Tip>
  );
}

/**
 * The message of the last action stands in place of the resting text, which returns only when
 * there is no message.
 */
function Footer({ message, count }: { message: string | undefined; count: number }) {
  const resting =
    count >= MAX_STUDIES
      ? t("Sudah {limit} indikator, batas per chart.", { limit: MAX_STUDIES })
      : t("Klik + untuk memasang, atau klik nama untuk melihat contohnya. Dialog tetap terbuka.");
  // Each study takes 4 pixels of the meter. The bar is capped at the limit, so it can't outgrow
  // its frame if more are installed, while the number beside it tells the real count.
  return (
    <footer>
      <output className={message ? undefined : "muted"}>{message ?? resting}</output>
      <span className="study-meter" aria-hidden style={{ width: MAX_STUDIES * 4 }}>
        <i style={{ width: Math.min(count, MAX_STUDIES) * 4 }} />
      </span>
      <span className="muted">{`${count} ${t("dari")} ${MAX_STUDIES}`}</span>
    </footer>
  );
}

const TYPING_MS = 200;

/** Whether the query changed a moment ago. */
function useTyping(query: string): boolean {
  // Starts out equal to the query, so a dialog that has just opened does not count as typing.
  const [rested, setRested] = useState(query);
  useEffect(() => {
    // Each change of the query clears the timer before it, so only a pause of the full 200 ms gets
    // through. As a transition, the render that follows, which may compute a sample, can be
    // interrupted by further typing.
    const timer = setTimeout(() => startTransition(() => setRested(query)), TYPING_MS);
    return () => clearTimeout(timer);
  }, [query]);
  return rested !== query;
}

/**
 * A null status and "ok" both mean no fault; any other text is itself the fault shown in the row.
 */
const faultOf = (script: ChartScript | undefined) =>
  script?.status && script.status !== "ok" ? script.status : undefined;

/** The catalogue: every study and script, to be found, looked at and added. It stays open while they are added. */
export function IndicatorMenu(props: IndicatorMenuProps) {
  const { installed, scripts, candles, firstSection = "pop", firstChosen } = props;
  const { onAdd, onEditScript, onDeleteScript, onClose } = props;
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const [text, setText] = useState("");
  const [section, setSection] = useState(firstSection);
  // Only a wish: the id may be missing from what is listed now, and is then ignored without being
  // cleared.
  const [chosen, setChosen] = useState(firstChosen);
  const [message, setMessage] = useState<string>();

  // Selection and the memo of the rows compare definitions by identity, so they are rebuilt only
  // when the scripts change, not at every keystroke.
  const entries = useMemo(
    () => [...offeredStudies(), ...scripts.map((script) => scriptStudyDefinition(script))],
    [scripts],
  );
  const [fav, recent] = [favouriteStudies.use(), recentStudies.use()];
  const shelf = useMemo(() => ({ entries, fav, recent }), [entries, fav, recent]);
  // Text of nothing but spaces is no search, and leaves the section on show.
  const query = text.trim();
  const { groups, best } = listing(shelf, section, query);
  const listed = groups.flatMap((group) => group.entries);
  // Undefined only when nothing is listed; the details are then left out and the keys do nothing.
  const selected = listed.find((def) => def.id === chosen) ?? best;
  const script = selected && scriptOf(selected.id, scripts);
  const full = installed.length >= MAX_STUDIES;

  const typing = useTyping(query);
  const { first, onScroll } = useFoundRows(listed.length, selected ? listed.indexOf(selected) : 0, query);
  // A search draws a window of DRAWN_ROWS rows from `first` on, whereas a section draws all of its
  // rows.
  const drawn = query ? listed.slice(first, first + DRAWN_ROWS) : listed;
  /** The room of a group's rows that aren't drawn. */
  const roomOf = (rows: readonly StudyDefinition[], left: readonly StudyDefinition[]) =>
    ROW_PX * rows.filter((def) => left.includes(def)).length;
  // What is cut off before and after the window becomes blank room, so that the scroll height
  // stays that of the whole list. With `first` at 10, ten rows of ROW_PX each are left blank
  // above, shared out among the groups they belong to.
  const [above, below] = query ? [listed.slice(0, first), listed.slice(first + DRAWN_ROWS)] : [[], []];

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these moves the selected row
  useEffect(() => {
    // EntryRow sets this attribute on the selected row. In a search that row may lie outside the
    // drawn window, and then nothing scrolls; "nearest" leaves a row that is in full view where it
    // is.
    list.current?.querySelector("[data-selected]")?.scrollIntoView({ block: "nearest" });
  }, [selected?.id, query, section]);

  // Kept stable because it goes to every memoised row; a new function per render would redraw them
  // all.
  const add = useCallback(
    (def: StudyDefinition) => {
      const added = onAdd(def);
      // A study that found no room was not used, so it stays out of the recent ones.
      if (added) pushRecentStudy(def.id);
      // Chosen by id even when refused, so the details show the study that the message is about,
      // and it stays selected if the recent list reorders around it.
      setChosen(def.id);
      setMessage(
        added
          ? t("{name} dipasang.", { name: def.short })
          : t("Paling banyak {limit} indikator per chart. Hapus satu dulu.", { limit: MAX_STUDIES }),
      );
    },
    [onAdd],
  );

  // Leaves the choice alone: once the script is gone from the `scripts` prop, its id matches
  // nothing and the best entry takes over.
  async function remove(script: ChartScript) {
    const answer = await onDeleteScript(script);
    setMessage(answer.ok ? t("Script {name} dihapus.", { name: script.name }) : answer.error);
  }

  // Choosing a section passes no text and so ends a search. Typing passes the current section,
  // which therefore comes back once the field is emptied. Either way the old choice is dropped, so
  // that a new search selects its best match.
  const show = useCallback((section: Section, text = "") => {
    setSection(section);
    setText(text);
    setChosen(undefined);
  }, []);

  // Serves both the search field and the rows, so the list can be walked while the focus stays in
  // the field.
  function onKeyDown(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // On a focused button, Enter has to press that button, such as the star, and not add the
    // selected study as well. A held Enter adds once, since its repeats are passed over below.
    const adds = event.key === "Enter" && !(event.target instanceof HTMLButtonElement);
    if (!selected || !(step || adds)) return;
    // Otherwise the arrows would also move the caret in the field or scroll the list.
    event.preventDefault();
    // Past either end the index finds nothing and the selection stays: from the first row, 0 - 1 =
    // -1 gives undefined.
    if (step) setChosen((listed[listed.indexOf(selected) + step] ?? selected).id);
    else if (!event.repeat) add(selected);
  }

  // Used for the rows and for `aria-owns` alike, so a group names no option that isn't drawn.
  const drawnOf = (rows: readonly StudyDefinition[]) => rows.filter((def) => drawn.includes(def));
  // The row's element, `aria-owns` and `aria-activedescendant` must all agree on this id, or a
  // screen reader loses the selected option.
  const optionId = (def: StudyDefinition) => `${id}-${def.id}`;
  const active = selected && optionId(selected);
  return (
    <Modal titleId={`${id}-title`} className="study-catalogue" light onClose={onClose} ai={aiAllow("chart")}>
      <header>
        <h2 id={`${id}-title`}>{t("Indikator")}</h2>
        <input
          onKeyDown={onKeyDown}
          aria-activedescendant={active}
          type="search"
          data-autofocus
          autoComplete="off"
          spellCheck={false}
          aria-label={t("Cari indikator")}
          aria-controls={`${id}-list`}
          placeholder={t("Cari nama atau singkatan, misalnya RSI, DMI, FVG")}
          value={text}
          onChange={({ target }) => show(section, target.value)}
        />
        <PerPairSwitch {...props} />
        <IconButton label={t("Tutup")} onClick={onClose}>
          <Icon name="t-no" size={18} />
        </IconButton>
      </header>

      <Sections shelf={shelf} current={query ? undefined : section} onChoose={show} onNewScript={onEditScript} />

      <div ref={list} className="study-entries" onScroll={onScroll}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys of the list and of its rows' buttons */}
        <div className="study-rows" onKeyDown={onKeyDown}>
          {/* A list may hold nothing but options, so it owns them from beside their rows' buttons. */}
          <div id={`${id}-list`} role="listbox" tabIndex={0} aria-label={t("Indikator")} aria-activedescendant={active}>
            {groups.map(({ key, heading, entries }) => (
              // biome-ignore lint/a11y/useSemanticElements: a group of options, not of a form's fields
              <div key={key} role="group" aria-label={heading} aria-owns={drawnOf(entries).map(optionId).join(" ")} />
            ))}
          </div>
          {groups.map(({ key, heading, entries }) => (
            <div key={key}>
              {heading && <p aria-hidden>{heading}</p>}
              <div style={{ height: roomOf(entries, above) }} />
              {drawnOf(entries).map((def) => (
                <EntryRow
                  // A search rewrites the rows that stand, which is cheaper than making others.
                  key={query ? listed.indexOf(def) % DRAWN_ROWS : listed.indexOf(def)}
                  id={optionId(def)}
                  def={def}
                  fault={faultOf(scriptOf(def.id, scripts))}
                  placed={installed.filter(({ type }) => type === def.id).length}
                  favourite={shelf.fav.includes(def.id)}
                  selected={def === selected}
                  full={full}
                  onSelect={setChosen}
                  onAdd={add}
                />
              ))}
              <div style={{ height: roomOf(entries, below) }} />
            </div>
          ))}
        </div>
        {listed.length === 0 && <p className="muted">{emptyText(section, query)}</p>}
        {section === "mine" && !query && (
          <p className="study-hint">
            {t(
              'AI Chat juga bisa menulis atau memperbaiki script. Minta saja, misalnya "buatkan script indikator persilangan EMA 20 dan 50".',
            )}
          </p>
        )}
      </div>

      {selected && (
        <EntryDetails
          def={selected}
          candles={candles}
          passing={typing}
          full={full}
          script={script && { onEdit: () => onEditScript(script), onDelete: () => void remove(script) }}
          onAdd={add}
        />
      )}
      <Footer message={message} count={installed.length} />
    </Modal>
  );
}
