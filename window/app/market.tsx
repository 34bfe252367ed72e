import { MarketScreen } from "../market/screen.tsx";
import { RoutineChipMenu } from "../routines/chip-menu.tsx";
import { RightRail } from "./frame/rails.tsx";

/** The market screen, with what others show on it. */
export const Market = () => <MarketScreen RightRail={RightRail} RoutineMenu={RoutineChipMenu} />;
