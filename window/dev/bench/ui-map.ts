import "../../base/tokens.css";
import "../../base/base.css";

export { uiAudit } from "../../ai-control/map/audit.ts";
export { uiFind } from "../../ai-control/map/find.ts";
export { noteActiveAccount, resolveRef } from "../../ai-control/map/refs.ts";
export { uiTree } from "../../ai-control/map/tree.ts";
export { actionKindOf } from "../../ai-control/map/zones.ts";
