/**
 * The document model looks at a stack trace while it loads, to know the browser. For each function on the stack
 * the browser then reads the code once more, and the page's whole script is one of them: the first line will do.
 * To be imported before anything else.
 */
const usualLimit = Error.stackTraceLimit;
Error.stackTraceLimit = 1;

/** Once all is loaded. */
export function endShortTraces(): void {
  Error.stackTraceLimit = usualLimit;
}
