import { AccountChoiceNote } from "../../account/choice-note.tsx";
import { DroppedOrdersNote } from "./dropped-note.tsx";
import { UnsureOrdersNote } from "./unsure-note.tsx";

/** What its user has to settle or to know before the next order, on whichever screen they are. */
export const OrderNotes = () => (
  <>
    <AccountChoiceNote />
    <UnsureOrdersNote />
    <DroppedOrdersNote />
  </>
);
