import { TerminalOrdersSection } from "./terminal-orders.tsx";

/** The AI category, from top to bottom. */
export function AiSections() {
  return (
    <>
      {/* Who answers in the chat */}

      {/* AI programs outside the application */}

      {/* What every AI is told */}

      {/* What an AI may do */}
      <TerminalOrdersSection />

      {/* The desks that work by themselves */}

      {/* The terminal panel */}
    </>
  );
}
