/** Whether the address is a script. A browser overlooks blanks and control characters in a scheme. */
export const runsCode = (url: string): boolean => /^(?:java|vb)script:/i.test(url.replace(/[^!-~]/g, ''));
