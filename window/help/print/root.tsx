import { createRoot } from "react-dom/client";
import { t } from "../../../shared/i18n/t.ts";
import { helpGuide } from "../guide.ts";
import { GuidePaper } from "./paper.tsx";
import { SetupGuide } from "./setup-guide.tsx";

function PrintableGuide({ version }: { version: string }) {
  const { title, help } = helpGuide();
  return <GuidePaper title={title} version={version} sections={help} />;
}

/** A guide in the place of the whole window; it asks the main process for nothing. */
export function showPrintableGuide(element: HTMLElement, asked: URLSearchParams): void {
  const setup = asked.has("setup");
  const Guide = setup ? SetupGuide : PrintableGuide;
  document.title = setup ? t("Panduan setup Zuvara") : helpGuide().title;
  document.documentElement.dataset.paper = "";
  createRoot(element).render(<Guide version={asked.get("v") ?? ""} />);
}
