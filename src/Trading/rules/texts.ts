/** What order entry says in the same words as the exchanges' rules. */
export const NO_PRICE = 'Please enter Limit Price.';
export const NOT_CHECKED = 'This order could not be checked and was not sent.';
