/*
 * Draws the toolbox frame and the rail button that shows or hides it. Both read toolboxBoxStore,
 * so a change by the button, the menu or the frame reaches them all. usePanelBox turns the stored
 * box into a style and pointer handlers, and the frame attaches these to its grip, title and outer
 * section.
 */
import { type ReactNode, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { AI_ALLOW } from "../base/widgets/ai-marks.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { RailButton } from "../base/widgets/rail-button.tsx";
import { terminalOpen } from "./open-terminal.ts";
import { boxModeLabel, placeLabel, toolboxBoxStore } from "./panel-box.ts";
import { PanelPlaceMenu } from "./panel-place-menu.tsx";
import { type PanelMinimums, usePanelBox } from "./use-panel-box.ts";
import "./panel-frame.css";

/**
 * The same as the lower bounds in the store's schema. Keep them equal: a smaller size would be
 * raised to the bound when it is read back.
 */
const LEAST: PanelMinimums = { h: 140, w: 320, fw: 420, fh: 180 };
const hide = () => toolboxBoxStore.patch({ shown: false });

/** The frame of the classic table of positions and pending orders; the market screen fills it. */
export function Toolbox({ children }: { children: ReactNode }) {
  const box = toolboxBoxStore.use();
  const element = useRef<HTMLElement>(null);
  // The hook gets the store's patch function, so what dragging and resizing change ends up in the
  // stored box.
  const { side, float, moving, style, drag, resize, raise } = usePanelBox(
    "toolbox",
    box,
    toolboxBoxStore.patch,
    element,
    LEAST,
  );
  return (
    <section
      ref={element}
      className={moving ? "panel-frame panel-frame-moving" : "panel-frame"}
      aria-label="Toolbox"
      data-side={side}
      data-pos={box.pos}
      style={style}
      onPointerDown={raise}
    >
      <div className="panel-frame-grip" onPointerDown={resize} />
      <header className="panel-frame-title" onPointerDown={drag} {...AI_ALLOW}>
        <h3>Toolbox</h3>
        <span className="muted">{float ? boxModeLabel("float") : placeLabel(box.pos)}</span>
        <PanelPlaceMenu
          box={box}
          set={toolboxBoxStore.patch}
          label={t("Menu Toolbox")}
          hide={{ label: t("Sembunyikan Toolbox"), run: hide }}
        />
        <IconButton small label={t("Sembunyikan Toolbox")} onClick={hide}>
          −
        </IconButton>
      </header>
      <div className="panel-frame-body">{children}</div>
    </section>
  );
}

/** Shows and hides the toolbox; from another screen it leads to the market, where the toolbox is. */
export function ToolboxRailButton({ onPasar, side }: { onPasar: boolean; side: "left" | "right" }) {
  const { shown } = toolboxBoxStore.use();
  // The box can be marked as shown while another screen is open. The button then counts as not
  // pressed, and a press leads to the market instead of hiding something out of sight.
  const pressed = shown && onPasar;
  const press = () => {
    if (onPasar) return toolboxBoxStore.patch({ shown: !shown });
    // The market screen may have been left with its terminal open, but only the toolbox was asked for.
    terminalOpen.set(false);
    // Set to true rather than toggled, since it may be true already from an earlier visit.
    toolboxBoxStore.patch({ shown: true });
    location.hash = "/pasar";
  };
  return (
    <RailButton
      side={side}
      pressed={pressed}
      label={pressed ? t("Sembunyikan Toolbox") : t("Tampilkan Toolbox")}
      title="Toolbox"
      detail={pressed ? t("Sembunyikan tabel posisi dan pending") : t("Tabel posisi dan pending bergaya klasik")}
      onClick={press}
    >
      <Icon name="toolbox" />
    </RailButton>
  );
}
