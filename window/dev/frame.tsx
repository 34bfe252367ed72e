/*
 * Shows pieces of the window's frame together: activity pill, news banner, news table and toolbox.
 * EVENTS are made as the module loads, so their times are fixed from then on, and banner and table
 * both draw on them. The scenario word wait replaces all of it with the waiting state.
 */
import { AiActivityPill } from "../ai/pill.tsx";
import { EaMissingState } from "../connection/wait.tsx";
import { NewsBanner } from "../news/banner.tsx";
import { type CalendarEvent, highImpactSoon } from "../news/news.ts";
import { NewsTable } from "../news/table.tsx";
import { toolboxBoxStore } from "../panels/panel-box.ts";
import { Toolbox } from "../panels/toolbox.tsx";
import { calendar } from "./answers/frame.ts";
import { scene } from "./fake-api.ts";

/**
 * The signed minutes also serve as the id, so two releases must not share them. The time lies a
 * further 180 minutes ahead, while minutes_from_now stays unshifted: for 45, time is 225 minutes
 * from now. Only a past release has an actual figure.
 */
const release = (minutes: number, importance: CalendarEvent["importance"], event: string): CalendarEvent => ({
  id: minutes,
  time: new Date(Date.now() + (minutes + 180) * 60_000).toISOString(),
  currency: "USD",
  event,
  importance,
  actual: minutes < 0 ? 0.25 : null,
  forecast: 3,
  previous: -1.5,
  minutes_from_now: minutes,
});
const EVENTS = [
  release(-20, "moderate", "Factory Orders m/m"),
  release(45, "high", "Core CPI m/m"),
  release(135, "high", "FOMC Statement"),
  release(400, "low", "API Weekly Crude Oil Stock"),
];

/** What the frame lends to the screens: picture.mjs frame [--scenario wait,ai,aiwaits,aifailed]. */
export function FrameScreen() {
  const { shown } = toolboxBoxStore.use();
  if (scene("wait")) return <EaMissingState what="Data pasar" />;
  return (
    <div style={{ position: "relative", display: "flex", flexDirection: "column", height: "100%", gap: 16 }}>
      <div style={{ display: "flex", justifyContent: "flex-end" }}>
        <AiActivityPill />
      </div>
      <NewsBanner events={highImpactSoon(EVENTS)} />
      <div style={{ flex: 1 }}>
        <NewsTable data={calendar(EVENTS)} error={undefined} />
      </div>
      {shown && <Toolbox>…</Toolbox>}
    </div>
  );
}
