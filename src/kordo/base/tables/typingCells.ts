/** The types of a smart table's cells that take typed text; the others have a picker or a control. */
export const typingCellTypes: readonly string[] = ['text', 'number', 'percent', 'currency'];
