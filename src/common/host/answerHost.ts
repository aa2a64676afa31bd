import { errorText } from '../log/errorText';
import { type CommandRecord, formatLogValue, type HostLog } from '../log/HostLog';

export type HostCall = Pick<CommandRecord, 'cmdTypeName' | 'cmdName' | 'cmdValue'>;

export interface HostAnswers {
  log: HostLog;
  /** How the page writes down a failed call. */
  logFailure: (message: string) => void;
  /** A command's name as the log's filter knows it. */
  plainName: (name: string) => string;
  filter: (key: string, value: unknown) => unknown;
  /** Commands that run too often, or say too much, for the host's log. */
  unlogged?: readonly string[];
}

/** How much the answer holds, for the log drops the answer itself. */
function sizeMessage(name: string, answer: unknown): string | undefined {
  if (name === 'content')
    return `vqml的长度：${(answer as { value?: string } | undefined)?.value?.length ?? 0}`;
  if (name !== 'resources') return;
  const resources = typeof answer === 'string' ? JSON.parse(answer) : answer;
  return `resources的个数：${Array.isArray(resources) ? resources.length : 0}`;
}

/**
 * Makes a page's `answerHost`: it runs a call, writes its record for the host's log, or the reason of its
 * failure, and makes a plain answer of an error.
 */
export const hostAnswers =
  ({ log, logFailure, plainName, filter, unlogged = [] }: HostAnswers) =>
  <Answer, Failure>(call: HostCall, run: () => Answer, failure: Failure): Answer | Failure => {
    const { cmdTypeName, cmdName } = call;
    const date = new Date();
    const name = plainName(String(cmdName));
    const isCommand = cmdTypeName === 'execCmd';
    const redacted = () => call.cmdValue && filter(`${isCommand ? 'ec' : 'arg'}_${name}`, call.cmdValue);
    const failed = (error: unknown) => {
      const argument = formatLogValue(redacted());
      logFailure(`${cmdTypeName}('${cmdName}'${argument && `,${argument}`}) Error：${errorText(error)}`);
    };
    let returnValue: Answer;
    try {
      returnValue = run();
    } catch (error) {
      failed(error);
      return failure;
    }
    if (unlogged.includes(cmdName)) return returnValue;
    try {
      const appendMsg = cmdTypeName === 'queryCmdVal' ? sizeMessage(name, returnValue) : undefined;
      // The log itself redacts what a command is given.
      const cmdValue = isCommand ? call.cmdValue : redacted();
      log.logCommandRecord({ cmdTypeName, cmdName, cmdValue, returnValue, appendMsg, date });
    } catch (error) {
      // What was asked is done all the same.
      failed(error);
    }
    return returnValue;
  };
