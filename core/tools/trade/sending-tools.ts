/** The tools that reach the broker without a further question. Who may only prepare orders doesn't get them. */
export const SENDING_TOOLS: readonly string[] = [
  "confirm_trade",
  "quick_order",
  "close_all_now",
  "place_bracket_order",
  "set_conditional_order",
  "guard_move_stop",
  "guard_close_position",
];
