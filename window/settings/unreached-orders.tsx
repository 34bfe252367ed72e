import { t } from "../../shared/i18n/t.ts";
import { accountName } from "../../shared/refusals/wording.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";

/** Conditional orders that an expert keeps which was out of reach when it was to be stopped. */
export interface Unreached {
  account: string;
  orders: number;
}

export const UnreachedOrders = ({ unreached }: { unreached: readonly Unreached[] }) =>
  unreached.map(({ account, orders }) => (
    <ErrorText key={account}>
      {t(
        "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana masih bisa terkirim: matikan Algo Trading di MT5 itu.",
        { account: accountName(account), n: orders },
      )}
    </ErrorText>
  ));
