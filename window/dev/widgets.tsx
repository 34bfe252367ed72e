/*
 * Lays out the shared widgets on one page with made-up content and enough state to make them
 * respond. One list of commands feeds the keyboard shortcuts, the menu button and the context
 * menu, so the three offer the same things. The state lives in the screen itself, and some of it
 * is shared: the switch and a checked command show the same value, and a command can empty the
 * symbol that the dialog edits. Nothing is stored or sent; the dialog's buttons only close it.
 */
import { useState } from "react";
import { formatAmount, formatSigned } from "../base/format.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { useCommands } from "../base/widgets/commands.ts";
import { Dialog } from "../base/widgets/dialog.tsx";
import { EmptyState } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import type { Point } from "../base/widgets/floating.tsx";
import { ContextMenu, Menu, type MenuItem } from "../base/widgets/menu.tsx";
import { Popover } from "../base/widgets/popover.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { Tabs } from "../base/widgets/tabs.tsx";
import { Toggle } from "../base/widgets/toggle.tsx";
import { SymbolCombobox } from "../symbols/combobox.tsx";

/**
 * One gain, one loss and one zero, because the table colours them differently: above zero is
 * "gain", below is "loss", and zero gets neither class.
 */
const ROWS = [
  ["XAUUSD", 0.1, 122.4],
  ["EURUSD", 0.25, -31.6],
  ["GBPJPY", 0.07, 0],
] as const;

/** Every shared control at once, to judge them beside each other: picture.mjs widgets. */
export function WidgetsScreen() {
  // Holds the value of the segmented choice, and must start as one of its option values for that
  // option to be shown as chosen.
  const [side, setSide] = useState("day");
  // Any value but "open" shows the empty state in place of the table.
  const [tab, setTab] = useState("open");
  // Shared by the Toggle and the "Switched on" command, so that changing one shows in the other.
  const [on, setOn] = useState(true);
  // The dialog is mounted only while this is true. Its note field is uncontrolled and starts empty
  // at each opening, while the symbol survives because its state lies out here.
  const [asking, setAsking] = useState(false);
  // Opens the Popover beside its button. The Menu further on is given no open state from here.
  const [menu, setMenu] = useState(false);
  // Where the last right click fell, in viewport coordinates. It doubles as the open flag of the
  // context menu: undefined means closed, and a point at 0, 0 still counts as open since it is an
  // object.
  const [pointer, setPointer] = useState<Point>();
  const [symbol, setSymbol] = useState("");
  // Built anew at each render, because the checked mark and the run of "Switched on" read the
  // current value of on; a list kept from an earlier render would switch to a stale value. "Paste"
  // carries when: false to show a command that is not available, and sep and danger are there to
  // show their looks.
  const commands: MenuItem[] = [
    { label: "Ask a question", icon: "edit", keys: "Alt+A", run: () => setAsking(true) },
    { label: "Paste", icon: "paste", keys: "Mod+V", when: false, run: () => setSymbol("PASTED") },
    { label: "Switched on", keys: "Shift+H", sep: true, checked: on, run: () => setOn(!on) },
    { label: "Empty the symbol", icon: "trash", keys: "Delete", sep: true, danger: true, run: () => setSymbol("") },
  ];
  // Called at the top level at each render, as a hook must be, and given the same list that the
  // menus show.
  useCommands(commands);
  // Numbers 0 to 9, one for each colour variable from --account-0 to --account-9 that the row of
  // dots shows.
  const accounts = Array.from({ length: 10 }, (_, i) => i);
  // The fields are given a function as their child: it receives the props that Field makes for its
  // control, and these must be spread onto the input or select. The inputs use defaultValue, so
  // what is typed stays in the page and touches no state here.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the same commands stand under a button
    <div
      style={{ display: "grid", gap: "var(--space-5)", maxWidth: 860 }}
      onContextMenu={(event) => setPointer({ x: event.clientX, y: event.clientY })}
    >
      {pointer && <ContextMenu {...pointer} items={commands} onClose={() => setPointer(undefined)} />}
      <div style={{ display: "flex", gap: "var(--space-2)", alignItems: "center" }}>
        <Button kind="main" onClick={() => setAsking(true)}>
          Ask
        </Button>
        <Button>Plain</Button>
        <Button kind="quiet">Quiet</Button>
        <Button kind="danger">Close all</Button>
        <Button disabled>Disabled</Button>
        <Button small>Small</Button>
        <IconButton label="Refresh the list">↻</IconButton>
        <span>
          <Button aria-expanded={menu} onClick={() => setMenu(!menu)}>
            Popover
          </Button>
          {menu && (
            <Popover label="Choices" onClose={() => setMenu(false)}>
              <p>A panel of its own, with some text.</p>
            </Popover>
          )}
        </span>
        <Menu label="Commands" items={commands} button={(control) => <Button {...control}>Menu</Button>} />
        <SegmentedChoice
          label="Span"
          value={side}
          onChange={setSide}
          options={[
            { value: "day", label: "Day" },
            { value: "week", label: "Week" },
            { value: "month", label: "Month" },
          ]}
        />
      </div>
      <Tabs
        label="Trades"
        value={tab}
        onChange={setTab}
        tabs={[
          { id: "open", label: "Open" },
          { id: "closed", label: "Closed" },
        ]}
      >
        {tab === "open" ? (
          <table>
            <thead>
              <tr>
                <th>Symbol</th>
                <th className="num">Lot</th>
                <th className="num">Profit</th>
              </tr>
            </thead>
            <tbody>
              {ROWS.map(([symbol, lot, profit]) => (
                <tr key={symbol}>
                  <td>{symbol}</td>
                  <td className="num">{formatAmount(lot)}</td>
                  <td className={`num ${profit > 0 ? "gain" : profit < 0 ? "loss" : ""}`}>{formatSigned(profit)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        ) : (
          <EmptyState title="Nothing closed yet" action={<Button>Open the market</Button>}>
            Closed positions of this account stand here.
          </EmptyState>
        )}
      </Tabs>
      <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr", gap: "var(--space-4)" }}>
        <Field label="Lot" hint="Steps of 0.01">
          {(control) => <input {...control} defaultValue="0.10" inputMode="decimal" />}
        </Field>
        <Field label="Stop loss" error="Above the price: a buy's stop lies below it">
          {(control) => <input {...control} defaultValue="2390.00" />}
        </Field>
        <Field label="Account">
          {(control) => (
            <select {...control}>
              <option>Main</option>
            </select>
          )}
        </Field>
        <Toggle checked={on} onChange={setOn} label="Sound" hint="When a position closes" />
      </div>
      <p>
        <span className="muted">Muted</span> · <span className="gain">▲ +122.40</span> ·{" "}
        <span className="loss">▼ −31.60</span> · <span className="warn">Near margin call</span>
      </p>
      <ErrorText>{"Can't be done:\n• the market is closed"}</ErrorText>
      <div style={{ display: "flex", gap: "var(--space-2)" }}>
        {accounts.map((i) => (
          <span key={i} style={{ color: `var(--account-${i})`, fontWeight: 600 }}>
            ● {i}
          </span>
        ))}
      </div>
      {asking && (
        <Dialog
          title="Close 3 positions?"
          onClose={() => setAsking(false)}
          onSubmit={() => setAsking(false)}
          actions={
            <>
              <Button onClick={() => setAsking(false)}>Cancel</Button>
              <Button kind="main" type="submit" data-autofocus>
                Close them
              </Button>
            </>
          }
        >
          <p className="muted">Their floating result is −86.40 USD.</p>
          <Field label="Note">{(control) => <input {...control} />}</Field>
          <SymbolCombobox value={symbol} onChange={setSymbol} />
        </Dialog>
      )}
    </div>
  );
}
