/*
 * Builds the key store, the model catalogue, the translator and the choice of provider out of the
 * shell. The translator and the providers need each other, so each reads the other through a
 * function at the time of use: the bridge asks the providers for its upstream, and they ask the
 * bridge for its address and secret. Two files keep the Anthropic key apart from the provider's.
 */
import { join } from "node:path";
import { saveAiProvider } from "../settings/file.ts";
import { neededSettings, settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { KeyStore } from "./keys.ts";
import { ModelCatalog } from "./models.ts";
import { OpenAiBridge } from "./openai-bridge.ts";
import { AiProviders } from "./provider.ts";

/** The services behind all AIs. Each finds those before it started. */
export const PROVIDER_SERVICES = {
  anthropicKey: startAnthropicKey,
  models: startModels,
  aiBridge: startAiBridge,
  providers: startProviders,
};

function startAnthropicKey({ app, services, switches }: Shell): KeyStore {
  const file = join(app.userData, "anthropic-key.bin");
  return new KeyStore({ file, secrets: services.secrets!, baseURL: switches.anthropicApi });
}

function startModels({ switches }: Shell): ModelCatalog {
  return new ModelCatalog(switches.anthropicApi);
}

async function startAiBridge({ services, quit, log }: Shell): Promise<OpenAiBridge> {
  // The providers start after the bridge, so this answers undefined until they are there.
  const bridge = new OpenAiBridge(() => services.providers?.upstream(), log);
  await bridge.start();
  // Registered once the start has succeeded, so a bridge that failed to start leaves nothing to
  // stop at the quit.
  quit.atEnd("ai bridge", () => bridge.stop());
  return bridge;
}

function startProviders(shell: Shell): AiProviders {
  const { app, services, log } = shell;
  return new AiProviders({
    record: () => settingsOf(shell).aiProvider,
    save(record) {
      // A throw leaves the shell's settings as they were, and AiProviders counts on it to put the
      // old key back.
      shell.settings = saveAiProvider(shell.settingsFile, neededSettings(shell), record);
    },
    keys: new KeyStore({ file: join(app.userData, "provider-key.bin"), secrets: services.secrets! }),
    bridge: () => services.aiBridge,
    changed: () => services.models?.clear(),
    log,
  });
}
