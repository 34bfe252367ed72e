/*
 * Draws the windows over the market screen that deal with studies: the catalogue, the script
 * editor, one study's settings and the manager. Which of them shows is read from the stores in
 * open.ts, so other code opens one by setting its store, and each closes by setting that store
 * back to false or null. The list of studies and the calls that change it come from
 * useMarketStudies. A script saved in the editor travels back through state in StudyDialogs to the
 * catalogue, as the type of study to choose first.
 */
import { useEffect, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { StudyAlertTab } from "../../alerts/study-tab.tsx";
import { chartSettings } from "../../base/chart-settings.ts";
import type { Section } from "../../studies/catalogue/entries.ts";
import { IndicatorMenu } from "../../studies/catalogue/indicator-menu.tsx";
import { IndicatorManager } from "../../studies/catalogue/manager.tsx";
import { findStudy } from "../../studies/definitions.ts";
import { ScriptEditor } from "../../studies/scripts/script-editor.tsx";
import { type ChartScript, scriptOf, scriptType } from "../../studies/scripts/script-study.ts";
import { deleteScript, saveScript } from "../../studies/scripts/use-chart-scripts.ts";
import { IndicatorSettingsDialog } from "../../studies/settings/settings-dialog.tsx";
import { whyNoStudyAlert } from "../alerts/choices.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { setNote } from "../messages.ts";
import { chartKindOf } from "../symbol-prefs.ts";
import { hideAllStudies, removeAllStudies } from "./all-studies.ts";
import { useMarketStudies } from "./context.tsx";
import { catalogueOpen, editedScript, managerAnchor, settingsOf } from "./open.ts";
import { removeStudy } from "./use-study-props.ts";

/**
 * One shared array, so that the menu gets the same reference at each render while `scripts` is
 * undefined. A literal as the default would be a new array each time.
 */
const NO_SCRIPTS: readonly ChartScript[] = [];

interface CatalogueProps {
  covered: boolean;
  /** The script that was edited last, as a type of study. */
  edited: string | undefined;
}

/** The catalogue steps back while a script is edited, and returns at that among the user's scripts. */
function Catalogue({ covered, edited }: CatalogueProps) {
  const { list, scripts = NO_SCRIPTS, add } = useMarketStudies();
  const { symbol } = useMarket();
  const { liveCandles } = useMarketCandles();
  const perPair = chartSettings.usePart((settings) => settings.studiesPerSymbol);
  // Kept here and not in the menu, which is unmounted while a script is edited. It stays undefined
  // until the editor has been opened from this catalogue.
  const [section, setSection] = useState<Section>();
  // Only after the hooks, which React needs in the same number at each render. The menu loses its
  // own state here, and starts again from the props below.
  if (covered) return null;
  return (
    <IndicatorMenu
      installed={list}
      scripts={scripts}
      candles={liveCandles}
      pair={symbol}
      perPair={perPair}
      firstSection={section}
      firstChosen={edited}
      onAdd={add}
      onPerPair={(studiesPerSymbol) => chartSettings.patch({ studiesPerSymbol })}
      onEditScript={(script) => {
        // The section is for the return from the editor. A call without a script stores "new",
        // because null would mean that no editor is open.
        setSection("mine");
        editedScript.set(script ?? "new");
      }}
      onDeleteScript={({ id }) => deleteScript(id)}
      onClose={() => catalogueOpen.set(false)}
    />
  );
}

function Editor({ script, onSaved }: { script: ChartScript | undefined; onSaved(script: ChartScript): void }) {
  const { liveCandles } = useMarketCandles();
  // Takes what saveScript takes and hands its answer on unchanged, so the editor can still show a
  // failure. Only a successful save that brings a script back reaches onSaved.
  const save: typeof saveScript = async (...typed) => {
    const answer = await saveScript(...typed);
    if (answer.ok && answer.data) onSaved(answer.data);
    return answer;
  };
  return <ScriptEditor script={script} candles={liveCandles} onSave={save} onClose={() => editedScript.set(null)} />;
}

function Settings({ uid }: { uid: string }) {
  const { list, scripts, patch } = useMarketStudies();
  const { plan, symbol, brokerSymbol, digits } = useMarket();
  const kind = chartKindOf(symbol).use();
  const study = list.find((study) => study.uid === uid);
  const def = study && findStudy(study.type);
  // If the study is removed, close its settings: they would open again when an undo brings it back.
  useEffect(() => {
    // Closing is a change of a store, so it waits for the effect and isn't done while rendering.
    if (!def) settingsOf.set(null);
  }, [def]);
  // The effect runs only after this render, so the render that finds the study gone must itself
  // paint nothing.
  if (!study || !def) return null;

  // Where this finds no script, the dialog below gets no onEditScript.
  const script = scriptOf(study.type, scripts);
  const close = () => settingsOf.set(null);
  const edit = (script: ChartScript) => {
    // The settings make way for the editor, and closing the editor doesn't bring them back.
    close();
    editedScript.set(script);
  };
  return (
    <IndicatorSettingsDialog
      study={study}
      def={def}
      tf={plan.id}
      alerts={
        <StudyAlertTab
          {...{ study, def, symbol, brokerSymbol, digits }}
          tf={plan.id}
          refused={whyNoStudyAlert(study, plan.id, kind)}
        />
      }
      onPatch={(changes) => patch(uid, changes)}
      onEditScript={script && (() => edit(script))}
      onClose={close}
    />
  );
}

function Manager({ anchor }: { anchor: Element }) {
  const studies = useMarketStudies();
  // The whole object is kept as well, because removing and the actions on all studies take it as
  // their argument.
  const { list, removed, scripts, act, restore } = studies;
  return (
    <IndicatorManager
      {...{ anchor, list, removed, scripts }}
      onHide={(uid) => act(uid, "hide")}
      onRemove={(uid) => removeStudy(studies, uid)}
      onHideAll={() => hideAllStudies(studies)}
      onRemoveAll={() => removeAllStudies(studies)}
      onRestore={(uid) => setNote(restore(uid) ? null : t("Chart sudah penuh: hapus satu indikator dulu"))}
      onClose={() => managerAnchor.set(null)}
    />
  );
}

/** Whatever of the studies is open over the screen. */
export function StudyDialogs() {
  const open = catalogueOpen.use();
  const script = editedScript.use();
  // Also the key of Settings below: going straight from one study to another mounts a new dialog,
  // and no half-typed state is carried over.
  const uid = settingsOf.use();
  const anchor = managerAnchor.use();
  // Held here because the editor sets it and the catalogue reads it. Nothing clears it, so a
  // catalogue that is closed and opened again still gets the script that was saved last.
  const [edited, setEdited] = useState<string>();
  return (
    <>
      {open && <Catalogue covered={script !== null} edited={edited} />}
      {script && (
        <Editor script={script === "new" ? undefined : script} onSaved={(script) => setEdited(scriptType(script))} />
      )}
      {uid && <Settings key={uid} uid={uid} />}
      {anchor && <Manager anchor={anchor} />}
    </>
  );
}
