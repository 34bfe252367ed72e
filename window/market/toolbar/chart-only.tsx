/*
 * Switches the mode in which the chart is shown without menus and panels. The button and Escape
 * only set the chartOnly store; an effect mirrors it as a data attribute on the root element.
 */
import { useEffect } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { useLayer } from "../../base/widgets/layers.ts";
import { chartOnly } from "../state.ts";

/**
 * Shaped like a ref for useLayer, and made once so that it stays the same object between renders.
 */
const PAGE = { current: document.documentElement };

export function ChartOnlyToggle() {
  const on = chartOnly.use();
  useEffect(() => {
    if (!on) return;
    const { dataset } = document.documentElement;
    dataset.chartFull = "1";
    // Runs when the mode ends and also when the button is unmounted, so the attribute can't
    // outlast it.
    return () => void delete dataset.chartFull;
  }, [on]);
  // Escape ends this last: first it puts down a tool, or lets go of a selection.
  useLayer("beside", PAGE, () => chartOnly.set(false), on);
  return (
    <IconButton
      label={on ? t("Kembalikan menu dan panel (Esc)") : t("Chart saja: sembunyikan menu dan panel")}
      aria-pressed={on}
      onClick={() => chartOnly.set(!on)}
    >
      <Icon name={on ? "restore" : "maximise"} size={18} />
    </IconButton>
  );
}
