import { errorText } from "../../shared/error-text.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { Runtime } from "../runtime.ts";

/** The tokens of bundles that their user is being told of. */
const telling = new Set<string>();

type Tell = () => Promise<void>;

/**
 * Settles each bundle or bracket that the program's end has cut short, then tells their user of them, one after another and
 * each only once. `settle` finds out what went and sets what protects it, and answers how to tell that. Their user may take
 * hours to read the first notice, and nothing that protects waits for that.
 */
export async function tellEach<Bundle extends { token: string }>(
  { log }: Runtime,
  { key, guard }: TradingAccount,
  bundles: readonly Bundle[],
  settle: (bundle: Bundle) => Promise<Tell | undefined>,
): Promise<void> {
  // The guard knows the bundles that it sends itself.
  const cut = bundles.filter(({ token }) => !telling.has(token) && !guard.previews.wasConfirmed(token));
  for (const { token } of cut) telling.add(token);
  const attempt = <Answer>(work: () => Promise<Answer>) =>
    work().catch((error) => {
      log(`could not tell what was cut short (${key}):`, errorText(error));
      return undefined;
    });
  const settled: { token: string; tell: Tell }[] = [];
  for (const bundle of cut) {
    const tell = await attempt(() => settle(bundle));
    if (tell) settled.push({ token: bundle.token, tell });
    else telling.delete(bundle.token);
  }
  for (const { token, tell } of settled) {
    await attempt(tell);
    telling.delete(token);
  }
}
