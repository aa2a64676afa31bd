import { getLogger, type Logger, setupLoggers } from '../../../common/log/loggers';
import { nativeLog } from './nativeLog';

let mediatorLogger: Logger | undefined;

/** Sets the page's logging up once, and gives the mediator its logger. */
export function setupLogging(): Logger {
  if (!mediatorLogger) {
    setupLoggers({ rootName: 'Kordo', mirror: (level, args) => nativeLog.mirrorConsole(level, args) });
    mediatorLogger = getLogger('mediator');
  }
  return mediatorLogger;
}
