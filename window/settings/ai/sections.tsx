import { TerminalLookSection } from "../terminal-look/section.tsx";
import { ChatSettingsSection } from "./chat.tsx";
import { ClaudeConnectSection } from "./clients/claude.tsx";
import { OtherAiSection } from "./clients/others.tsx";
import { AiContextSection } from "./context/section.tsx";
import { AiControlSection } from "./control.tsx";
import { AiProviderSection } from "./provider.tsx";
import { TeamSettingsSection } from "./team.tsx";
import { TerminalOrdersSection } from "./terminal-orders.tsx";
import { WatchParallelSection } from "./watches.tsx";

/** The AI category, from top to bottom. */
export function AiSections() {
  return (
    <>
      {/* Who answers in the chat */}
      <AiProviderSection />
      <ChatSettingsSection />

      {/* AI programs outside the application */}
      <ClaudeConnectSection />
      <OtherAiSection />

      {/* What every AI is told */}
      <AiContextSection />

      {/* What an AI may do */}
      <TerminalOrdersSection />
      <AiControlSection />

      {/* The desks that work by themselves */}
      <TeamSettingsSection />
      <WatchParallelSection />

      {/* The terminal panel */}
      <TerminalLookSection />
    </>
  );
}
