/*
 * Names the long-lived services that the main process shares, and joins their types in one record.
 * The imports are types only, so loading this module starts none of them.
 */
import type { Runtime } from "../core/runtime.ts";
import type { Secrets } from "../desktop/secrets.ts";
import type { ChatEngine } from "./chat/engine.ts";
import type { McpHost } from "./mcp/host.ts";
import type { Notifier } from "./notices/notifier.ts";
import type { TelegramStore } from "./notices/telegram.ts";
import type { KeyStore } from "./providers/keys.ts";
import type { ModelCatalog } from "./providers/models.ts";
import type { OpenAiBridge } from "./providers/openai-bridge.ts";
import type { AiProviders } from "./providers/provider.ts";
import type { TeamCoordinator } from "./team/coordinator.ts";
import type { ToolHost } from "./tool-host.ts";
import type { WatchRunner } from "./watch/runner.ts";

/** The services of the main process; wiring.ts starts them, and doesn't compile while it lacks one. */
export interface Services {
  /**
   * The settings code reads this with `?.`, since settings can be shown and changed before there
   * is a runtime. Code that needs it must allow for that too.
   */
  runtime: Runtime;
  notifier: Notifier;
  tools: ToolHost;
  team: TeamCoordinator;
  watches: WatchRunner;
  mcpHost: McpHost;
  secrets: Secrets;
  telegram: TelegramStore;
  anthropicKey: KeyStore;
  models: ModelCatalog;
  aiBridge: OpenAiBridge;
  providers: AiProviders;
  chat: ChatEngine;
}
