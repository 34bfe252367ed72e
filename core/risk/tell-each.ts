import { errorText } from "../../shared/error-text.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { Runtime } from "../runtime.ts";

/** The tokens of bundles that their user is being told of. */
const telling = new Set<string>();

/** Tells of each bundle or bracket that the program's end has cut short, one after another and each only once. */
export async function tellEach<Bundle extends { token: string }>(
  { log }: Runtime,
  { key, guard }: TradingAccount,
  bundles: readonly Bundle[],
  tell: (bundle: Bundle) => Promise<void>,
): Promise<void> {
  // The guard knows the bundles that it sends itself.
  const cut = bundles.filter(({ token }) => !telling.has(token) && !guard.previews.wasConfirmed(token));
  for (const { token } of cut) telling.add(token);
  for (const bundle of cut) {
    try {
      await tell(bundle);
    } catch (error) {
      log(`could not tell what was cut short (${key}):`, errorText(error));
    } finally {
      telling.delete(bundle.token);
    }
  }
}
