import { getLogger } from '../../../common/log/loggers';
import { editorLog, Level, type LevelName } from './editorLog';

const root = getLogger();
/** As local storage has it; by default warnings and errors. */
const storedLevel = root.getLevel();

function mediatorLevel(name: LevelName) {
  // Nobody has asked for the editor's usual level, so it doesn't bring a line for every call.
  if (name === 'CONFIG') return storedLevel;
  const { DEBUG, INFO, WARN, ERROR } = root.levels;
  const level = Level[name];
  if (level > Level.INFO) return level > Level.WARNING ? ERROR : WARN;
  return level > Level.CONFIG ? INFO : DEBUG;
}

/** One level for the editor's loggers and for those of the mediator and its apps. */
export function setRootLevel(name: LevelName): void {
  editorLog.level = name;
  root.setLevel(mediatorLevel(name), false);
  root.rebuild();
}
