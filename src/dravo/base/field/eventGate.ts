/** Closed while another editor has the page: then no event reaches this one's listeners. */
export const eventGate = { isOpen: true };
