/** Why an order does not go out, in the same words on every way to it. The broker's message master has the rest. */
export const ORDER_ERROR = 'Order Error!';
export const NOT_ALLOWED = 'You are currently not allowed to place order in this segment';
export const NOT_CHECKED = 'This order could not be checked and was not sent.';
export const NOT_SENDABLE =
  'A symbol with “/” cannot be ordered here. Ask your broker to place this order for you.';
export const NO_PRICE = 'Please enter Limit Price.';
export const CONTRACT_OVER = 'The last day of this contract is over, and it trades no more';
