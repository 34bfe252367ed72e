/*
 * Offers the button and the popover in which the user arranges the charts. LayoutButton draws the
 * current layout as its icon and keeps nothing but whether the menu is open; what is chosen in
 * LayoutMenu goes to the multi-chart store, from which both read it back. Sync buttons leave the
 * menu open, so that several can be switched in a row, while choosing a timeframe set or a layout
 * closes it.
 */
import { type ReactNode, useState } from "react";
import { chartLayoutsByCount, layoutChartCount } from "../../../shared/chart-layouts.ts";
import { type Phrase, t, tText } from "../../../shared/i18n/t.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { type ChartSync, READY_TIMEFRAME_SETS } from "./arrangement.ts";
import { LayoutIcon } from "./layout-icon.tsx";
import { applyTfSet, chooseLayout, toggleSync, useMultiChart } from "./multi-chart.ts";
import { Workspaces } from "./workspaces.tsx";
import "./layout-menu.css";

/**
 * The key names the ChartSync field that a button flips and whose value it shows as pressed. A
 * further field of ChartSync has no button until it gets a row here.
 */
const CHART_SYNC_OPTIONS: readonly [key: keyof ChartSync, label: Phrase | "Timeframe" | "Crosshair", title: Phrase][] =
  [
    ["symbol", "Simbol", "Mengganti simbol di satu chart mengganti semua chart"],
    ["tf", "Timeframe", "Mengganti timeframe di satu chart mengganti semua chart"],
    ["time", "Waktu", "Menggeser atau zoom satu chart menggeser semua chart ke rentang waktu yang sama"],
    ["cross", "Crosshair", "Garis waktu di bawah kursor tampil di semua chart"],
    ["draw", "Gambar", "Gambar sebuah simbol tampil di semua chart simbol itu"],
  ];

export function LayoutButton() {
  const { lay } = useMultiChart();
  const [open, setOpen] = useState(false);
  return (
    <div>
      <IconButton
        label={t("Tata letak chart: {n} chart", { n: layoutChartCount(lay) })}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <LayoutIcon lay={lay} width={16} height={14} />
      </IconButton>
      {open && <LayoutMenu onClose={() => setOpen(false)} />}
    </div>
  );
}

/**
 * The group already carries the name as its label, so the visible one is hidden from screen
 * readers, which would otherwise read it twice.
 */
function Row({ name, children }: { name: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form's fields
    <div className="layout-row" role="group" aria-label={name}>
      <b aria-hidden="true">{name}</b>
      <div>{children}</div>
    </div>
  );
}

function LayoutMenu({ onClose }: { onClose(): void }) {
  const { lay, sync } = useMultiChart();
  // Makes a click handler that closes the menu first and then carries out the choice. Passing the
  // call itself to onClick would carry it out while rendering.
  const closing = (choose: () => void) => () => {
    onClose();
    choose();
  };
  // Only the current layout may carry the autofocus mark: React writes a false data attribute out
  // as text, and undefined leaves it away.
  return (
    <Popover label={t("Tata letak chart")} placement="bottom-end" className="layout-menu" onClose={onClose}>
      <Row name={t("Sinkron")}>
        {CHART_SYNC_OPTIONS.map(([key, label, title]) => (
          <Button key={key} small title={t(title)} aria-pressed={sync[key]} onClick={() => toggleSync(key)}>
            {tText(label)}
          </Button>
        ))}
      </Row>
      <Row name={t("Siap pakai")}>
        {READY_TIMEFRAME_SETS.map((set) => (
          <Button
            key={set.id}
            small
            title={t("Simbol chart aktif di {n} timeframe sekaligus", { n: set.tfs.length })}
            onClick={closing(() => applyTfSet(set))}
          >
            <LayoutIcon lay={set.lay} width={15} height={11} />
            {set.tfs.join(" ")}
          </Button>
        ))}
      </Row>
      <Row name={t("Workspace")}>
        <Workspaces onOpened={onClose} />
      </Row>
      <div className="layout-choices">
        {[...chartLayoutsByCount].map(([n, layouts]) => (
          <Row key={n} name={String(n)}>
            {layouts.map((one, at) => (
              <Button
                key={one}
                kind="quiet"
                aria-label={t("{n} chart, susunan {i}", { n, i: at + 1 })}
                aria-pressed={one === lay}
                data-autofocus={one === lay || undefined}
                onClick={closing(() => chooseLayout(one))}
              >
                <LayoutIcon lay={one} width={25} height={21} />
              </Button>
            ))}
          </Row>
        ))}
      </div>
    </Popover>
  );
}
