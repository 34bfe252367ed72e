/*
 * Renders a popover that lists the studies on a chart, with buttons to hide or remove one or all
 * of them, and below it the removed ones that can be put back. It keeps no study state: the rows
 * come from the lists in the props, and a press only calls back, so a change shows once the owner
 * passes new lists. The counts, the labels and the limit on restoring are worked out anew at each
 * render. The one effect looks after keyboard focus when the number of rows changes.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { findStudy, isScriptStudy } from "../definitions.ts";
import { MAX_STUDIES, type StudyInstance, styleOf } from "../instance.ts";
import { studyName, studyNameParts } from "../names.ts";
import { type ChartScript, scriptOf } from "../scripts/script-study.ts";
import { toneColour } from "./sketch.ts";
import "./manager.css";

interface IndicatorManagerProps {
  /** The button that opened it. */
  anchor: Element;
  list: readonly StudyInstance[];
  /**
   * Not shown as given: script studies whose script can't be found are left out first.
   */
  removed: readonly StudyInstance[];
  scripts: readonly ChartScript[] | undefined;
  /**
   * The eye button calls this for a hidden study and a shown one alike, so it stands for a toggle.
   */
  onHide(uid: string): void;
  onRemove(uid: string): void;
  /**
   * Also called in both directions: the button reads "show all" once every study is hidden.
   */
  onHideAll(): void;
  onRemoveAll(): void;
  onRestore(uid: string): void;
  onClose(): void;
}

/**
 * The colour of the study's first plot, with the user's style applied. An unknown type, or a study
 * without plots, falls back to tone 0, which becomes `var(--draw-0)`.
 */
function studyDotColour({ type, style }: StudyInstance): string {
  const plot = findStudy(type)?.plots[0];
  return toneColour(plot ? styleOf(plot, style).color : 0);
}

/**
 * Serves both lists; the children are the buttons at the end of the row. `dim || undefined` leaves
 * the attribute out when false, since React would otherwise write `data-dim="false"`, which a bare
 * attribute selector still matches.
 */
function Row({
  study,
  scripts,
  dim,
  children,
}: Pick<IndicatorManagerProps, "scripts"> & { study: StudyInstance; dim?: boolean; children: ReactNode }) {
  const { name, args } = studyNameParts(study, scripts);
  return (
    <li>
      <span data-dim={dim || undefined}>
        <i style={{ background: studyDotColour(study) }} />
        {name} <small>{args}</small>
      </span>
      {children}
    </li>
  );
}

/**
 * Five studies of which two are hidden read as 3 shown and 2 hidden; with none hidden the total
 * stands alone.
 */
function countText(all: number, hidden: number): string {
  if (all === 0) return t("kosong");
  return hidden > 0
    ? t("{shown} tampil, {hidden} tersembunyi", { shown: all - hidden, hidden })
    : t("{n} di chart", { n: all });
}

/** The chart's studies in a list: to hide, to delete, and to put back. */
export function IndicatorManager(props: IndicatorManagerProps) {
  const { anchor, list, scripts, onHide, onRemove, onHideAll, onRemoveAll, onRestore, onClose } = props;
  const hidden = list.filter((study) => study.hidden).length;
  // Also true for an empty list, where 0 equals 0, but the button that reads it isn't rendered
  // then.
  const allHidden = hidden === list.length;
  // Hidden studies count towards the limit too. When it is reached, the restore buttons are
  // disabled and their title says why.
  const full = list.length >= MAX_STUDIES;
  // Built-in studies pass untested. A script study stays only while its script is found, so no
  // restore is offered for one that has nothing left to run.
  const removed = props.removed.filter(({ type }) => !isScriptStudy(type) || scriptOf(type, scripts));

  // If the pressed button has gone with its row, the manager takes the focus.
  const head = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the change of the rows that loses the focus
  useEffect(() => {
    // Browsers fall back to the body when the focused element leaves the page. Only that case is
    // handled, so focus resting on another control isn't pulled away.
    if (document.activeElement === document.body) head.current?.parentElement?.focus();
  }, [list.length]);

  return (
    <Popover
      label={t("Kelola indikator")}
      className="study-manager"
      anchor={anchor}
      placement="right-end"
      spares="[data-undo-offer]"
      onClose={onClose}
      ai={aiAllow("chart")}
    >
      <header ref={head}>
        <b>{t("Indikator di chart ini")}</b>
        <small>{countText(list.length, hidden)}</small>
      </header>
      {list.length === 0 ? (
        <p className="muted">{t("Belum ada indikator. Pasang lewat tombol Indikator di bilah atas.")}</p>
      ) : (
        <>
          <Button kind="quiet" data-autofocus aria-keyshortcuts="Shift+H" onClick={onHideAll}>
            <Icon name={allHidden ? "eye" : "eye-off"} size={16} />
            {allHidden ? t("Tampilkan semua") : t("Sembunyikan semua")}
            <small aria-hidden>Shift+H</small>
          </Button>
          <ul>
            {list.map((study) => {
              // This `hidden` is the row's own flag and shadows the count above. The row's icon
              // shows the present state, while its label, like the button for all, names what a
              // press will do.
              const { uid, hidden } = study;
              const name = studyName(study, scripts);
              return (
                <Row key={uid} study={study} scripts={scripts} dim={hidden}>
                  <IconButton
                    small
                    label={hidden ? t("Tampilkan") : t("Sembunyikan")}
                    aria-label={hidden ? t("Tampilkan {name}", { name }) : t("Sembunyikan {name}", { name })}
                    aria-pressed={hidden}
                    onClick={() => onHide(uid)}
                  >
                    <Icon name={hidden ? "eye-off" : "eye"} size={16} />
                  </IconButton>
                  <IconButton
                    small
                    label={t("Hapus")}
                    aria-label={t("Hapus {name}", { name })}
                    onClick={() => onRemove(uid)}
                    {...SINGLE_PRESS}
                  >
                    <Icon name="trash" size={16} />
                  </IconButton>
                </Row>
              );
            })}
          </ul>
          <Button kind="quiet" className="loss" onClick={onRemoveAll}>
            <Icon name="trash" size={16} />
            {t("Hapus semua ({n})", { n: list.length })}
          </Button>
        </>
      )}
      {removed.length > 0 && (
        <section>
          <h3>{t("Terakhir dihapus")}</h3>
          <ul>
            {removed.map((study) => (
              <Row key={study.uid} study={study} scripts={scripts}>
                <Button
                  small
                  data-autofocus
                  aria-label={t("Pasang lagi {name}", { name: studyName(study, scripts) })}
                  disabled={full}
                  title={full ? t("Chart sudah penuh: hapus satu indikator dulu") : undefined}
                  onClick={() => onRestore(study.uid)}
                >
                  {t("Pasang lagi")}
                </Button>
              </Row>
            ))}
          </ul>
        </section>
      )}
    </Popover>
  );
}
