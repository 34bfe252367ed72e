import type { ReactElement } from "react";
import { AccountsSection } from "./accounts.tsx";
import { AiSections } from "./ai/sections.tsx";
import { AppFacts } from "./app-facts.tsx";
import { LanguageSetting, ThemeSetting } from "./appearance.tsx";
import type { CategoryId } from "./categories.ts";
import { ExecutionMode } from "./execution-mode.tsx";
import { FloatLevelsSection } from "./float-levels.tsx";
import { LockSettings } from "./lock.tsx";
import { Mt5Section } from "./mt5/section.tsx";
import { CloseSound, DesktopNotifications } from "./notices.tsx";
import { OrderMagicSection } from "./order-magic.tsx";
import { PriceSpeedSetting } from "./price-speed.tsx";
import { InstantCloseSettings } from "./quick-close.tsx";
import { QuickOrderSettings } from "./quick-orders.tsx";
import { ReportSettings } from "./report.tsx";
import { RiskLimitsSection } from "./risk.tsx";
import { TelegramSettings } from "./telegram.tsx";
import { UpdateSection } from "./updates.tsx";

/**
 * What each category holds, from top to bottom. A section takes no properties: it reads `useSettings()`, or loads what it
 * needs.
 */
export const SECTIONS: Record<CategoryId, ReactElement> = {
  akun: <AccountsSection />,
  order: (
    <>
      <ExecutionMode />
      <RiskLimitsSection />
      <QuickOrderSettings />
      <InstantCloseSettings />
      <OrderMagicSection />
    </>
  ),
  tampil: (
    <>
      <ThemeSetting />
      <LanguageSetting />
      <PriceSpeedSetting />
      <FloatLevelsSection />
    </>
  ),
  notif: (
    <>
      <DesktopNotifications />
      <CloseSound />
      <TelegramSettings />
    </>
  ),
  ai: <AiSections />,
  aman: <LockSettings />,
  lapor: <ReportSettings />,
  app: (
    <>
      <UpdateSection />
      <Mt5Section />
      <AppFacts />
    </>
  ),
};
