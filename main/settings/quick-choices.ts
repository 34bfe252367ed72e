import type { AppSettings } from "./schema.ts";

type QuickChoices = AppSettings["quickElsewhere"][string];

const choicesIn = (settings: AppSettings): QuickChoices => {
  const { oneClick, quickBeast, beastSeen, instantClose, instantCloseAll, instantCloseEvery } = settings;
  return { oneClick, quickBeast, beastSeen, instantClose, instantCloseAll, instantCloseEvery };
};

/** Nothing is sent or closed without a question yet. Whoever likes the slip on one account isn't asked on the next. */
const unasked = ({ oneClick, quickBeast }: AppSettings): QuickChoices => ({
  oneClick: false,
  quickBeast: oneClick || quickBeast,
  beastSeen: false,
  instantClose: false,
  instantCloseAll: false,
  instantCloseEvery: false,
});

/**
 * The settings once this account is the active one. What always holds: a press that sends or closes without a question
 * was chosen on the account that it acts on. What was chosen before any account was active is the only account's; where
 * several are known, nobody can tell whose it is.
 */
export function withQuickChoicesOf(account: string, settings: AppSettings, known: number): AppSettings {
  const { quickAccount: before, quickElsewhere } = settings;
  if (account === before) return settings;
  const { [account]: own, ...others } = quickElsewhere;
  const isOnly = before === "" && known === 1;
  return {
    ...settings,
    ...(own ?? (isOnly ? {} : unasked(settings))),
    quickAccount: account,
    quickElsewhere: before === "" ? others : { ...others, [before]: choicesIn(settings) },
  };
}
