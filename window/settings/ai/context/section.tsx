/*
 * Lays out the AI context settings: preferences, strategies and notes, each read through useTool,
 * with one place for errors above them. Changes made in the cards go through `attempt`, handed
 * down by AttemptContext: it yields the data on success, and on failure shows the error, reads the
 * lists again and yields undefined. A change event from windowApi leads to the same rereading,
 * besides the interval given to useTool. Preferences are read with or without a connected account,
 * while strategies and notes depend on one.
 */
import { type ReactNode, useEffect, useState } from "react";
import { CONTEXT_INTRO } from "../../../../shared/i18n/passages.ts";
import { t } from "../../../../shared/i18n/t.ts";
import { failed } from "../../../../shared/result.ts";
import { windowApi } from "../../../base/api.ts";
import { useApp } from "../../../base/app-context.ts";
import { refreshTool } from "../../../base/data/questions.ts";
import { useTool } from "../../../base/data/use-tool.ts";
import { useAccountKey } from "../../../base/state/account-key.ts";
import { ErrorText } from "../../../base/widgets/error-text.tsx";
import { HeldOrders } from "../../held-orders.tsx";
import { SettingsSection } from "../../section.tsx";
import { type Attempt, AttemptContext } from "./attempt.ts";
import { ContextNoteCard } from "./note-card.tsx";
import { type Editing, useEditable, useOneOpen } from "./parts.tsx";
import { NewPreference, PreferenceItem } from "./preferences.tsx";
import type { ContextNote } from "./records.ts";
import { StrategyCard } from "./strategy-card.tsx";
import "./section.css";

/**
 * Five seconds, for each list in this section.
 */
const EVERY_MS = 5000;

/**
 * These are the four tools that the groups below read with useTool. A group that reads another
 * tool needs its name here, or it won't follow a change at once.
 */
function readAgain(): void {
  for (const name of ["get_preferences", "get_strategies", "get_handoff", "get_agent_context"]) refreshTool(name);
}

/** What every AI reads at the start of a session, for the user to read, correct and remove. */
export function AiContextSection() {
  const { connected } = useApp();
  const [error, setError] = useState<string>();
  // Told of every change, whether it was made here or by an AI.
  useEffect(() => windowApi.onContextChanged(readAgain), []);
  // A rejected call becomes an answer through `failed`, so callers only have to look whether data
  // came back. There is one error for the whole section: the next success clears it, whichever
  // card that comes from.
  const attempt: Attempt = async (call) => {
    const answer = await call.catch(failed);
    setError(answer.ok ? undefined : answer.error);
    if (answer.ok) return answer.data;
    // The change failed: the item may be gone, or differ from what the screen shows.
    readAgain();
  };
  // HeldOrders stands outside the provider, so it gets the same `attempt` through onKept, and its
  // errors show in the same place.
  return (
    <SettingsSection title={t("Konteks AI")}>
      <p>{t(CONTEXT_INTRO)}</p>
      {error && (
        <div className="settings-far-error">
          <ErrorText>{error}</ErrorText>
        </div>
      )}
      <AttemptContext value={attempt}>
        <Preferences connected={connected} />
        <Strategies connected={connected} />
        <Notes connected={connected} />
      </AttemptContext>
      <HeldOrders onKept={(answer) => void attempt(answer)} />
    </SettingsSection>
  );
}

interface GroupProps {
  title: string;
  /** None until they are read: only a list that was read is called empty. */
  items: ReactNode[] | undefined;
  /**
   * Also says why nothing can be listed: without a connection, Strategies passes an empty list and
   * the request to connect.
   */
  empty: string;
  /** Why they can't be read. */
  error?: string;
  children?: ReactNode;
}

/**
 * The error shows only while `items` is undefined. A list that is there, even an empty one, goes
 * before it.
 */
function Group({ title, items, empty, error, children }: GroupProps) {
  return (
    <div className="context-group">
      <h4>{title}</h4>
      {!items && error && <ErrorText>{error}</ErrorText>}
      {items && (items.length > 0 ? <ul aria-label={title}>{items}</ul> : <p className="settings-hint">{empty}</p>)}
      {children}
    </div>
  );
}

function Preferences({ connected }: { connected: boolean }) {
  const { data, error } = useTool("get_preferences", {}, EVERY_MS);
  const account = useAccountKey();
  // Each group has its own useOneOpen, so a preference and a strategy may be open at the same
  // time.
  const preferences = useEditable(data?.preferences, useOneOpen());
  return (
    <Group
      title={t("Preferensi")}
      items={preferences?.map(({ one, ...editing }) => <PreferenceItem key={one.id} preference={one} {...editing} />)}
      empty={t('Belum ada. Contoh: "Order tanpa SL/TP kecuali saya minta."')}
      error={error}
    >
      <NewPreference key={account} connected={connected} account={account} />
    </Group>
  );
}

function Strategies({ connected }: { connected: boolean }) {
  const { data, error } = useTool("get_strategies", { status: "all" }, EVERY_MS, connected);
  // Both hooks stand before the return below, since React needs the same hooks in the same order
  // on every render, connected or not.
  const opening = useOneOpen();
  if (!connected) {
    // Speaks for the notes and summaries too, whose groups are hidden meanwhile.
    const why = t("Strategi, catatan, dan ringkasan tersimpan per akun. Hubungkan akun MT5 untuk melihatnya.");
    return <Group title={t("Strategi")} items={[]} empty={why} />;
  }
  return (
    <Group
      title={t("Strategi")}
      items={data?.strategies?.map((one) => <StrategyCard key={one.id} strategy={one} {...opening(one.id)} />)}
      empty={t("Belum ada. AI menyimpannya saat Anda menyepakati cara trading yang dipakai berulang, misalnya grid.")}
      error={error}
    />
  );
}

function Notes({ connected }: { connected: boolean }) {
  const handoffs = useTool("get_handoff", { limit: 3 }, EVERY_MS, connected);
  const context = useTool("get_agent_context", { summaries: 5 }, EVERY_MS, connected);
  // One opening for both lists, so opening a summary closes an open handoff note. This needs ids
  // that are unique across the two.
  const opening = useOneOpen();
  // Each list remembers the item that was last open in it, so one that vanishes while it is edited
  // stays in the list it came from.
  const handoffNotes = useEditable<ContextNote>(handoffs.data?.handoffs, opening);
  const summaries = useEditable<ContextNote>(context.data?.session_summaries, opening);
  const card = ({ one, ...editing }: Editing & { one: ContextNote }) => (
    <ContextNoteCard key={one.id} note={one} {...editing} />
  );
  // Hidden, not removed: when the terminal drops out for a moment, a half typed correction must not be lost.
  return (
    <div className="context-notes" hidden={!connected}>
      <Group
        title={t("Catatan serah terima")}
        items={handoffNotes?.map(card)}
        empty={t("Belum ada. AI menulisnya saat pekerjaan berhenti atau berpindah ke sesi lain.")}
        error={handoffs.error}
      />
      <Group
        title={t("Ringkasan sesi")}
        items={summaries?.map(card)}
        empty={t("Belum ada. AI menulisnya di akhir sesi.")}
        error={context.error}
      />
    </div>
  );
}
