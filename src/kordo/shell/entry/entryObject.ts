/*
 * Answers the host's first calls: it reports that the page is there, starts the editor from a
 * config, or starts it and loads a note in one call. `initializeKordo` parses the argument, sets
 * the log switches from it, then initialises `platform`, `editorConfig` and the editor in that
 * order. `setup` builds on it and afterwards expects another object in `page.VQ`, to which it
 * passes the note.
 */
import { withoutNulls } from '../../../common/data/withoutNulls';
import { getLogger } from '../../../common/log/loggers';
import { parseJson } from '../../../common/text/parseJson';
import { editorConfig } from '../../base/config/editorConfig';
import type { InitConfig } from '../../base/config/initConfig';
import { platform } from '../../base/config/platform';
import { filterLogObject } from '../../base/host/redaction';
import { nativeLog } from '../../base/log/nativeLog';
import { perfEnd, perfStart } from '../../base/log/performanceMarks';
import { applyNotePadding } from '../editor/notePadding';
import { type FullSetupConfig, toInitConfig, toSetupOption } from './fullSetup';
import { startEditor } from './startEditor';

const page = globalThis as unknown as {
  VQ: { setup(option: object): unknown; config?: unknown };
  noteEditor?: { onWebViewLoaded?: () => void };
  DEBUG?: boolean;
  debugConfig?: unknown;
};
const log = getLogger('entry');

const shown = (option: unknown) => JSON.stringify(filterLogObject('setup', option), null, 2);

/** The command object `VQ` as the host finds it, until `initializeKordo` puts the mediator in its place. */
export const entryObject = {
  /** The page's boot call: tells the native app that the page is there. */
  fireUpAndroid(): void {
    // Without a body the call repeats itself every 100 ms, and the host is told once the body
    // exists.
    if (document.body) {
      if (typeof page.noteEditor?.onWebViewLoaded === 'function') page.noteEditor.onWebViewLoaded();
      else log.error('Native did not set up `noteEditor` correctly');
      return;
    }
    if (page.DEBUG) log.warn('Will wait another while until document.body is ready');
    setTimeout(() => entryObject.fireUpAndroid(), 100);
  },

  initializeKordo(argument: InitConfig | string): boolean {
    console.time('time analysis - initializeKordo耗时');
    page.debugConfig = argument;
    try {
      // Parsing stands inside the `try`, as does reading `env` and `user`, so a malformed argument
      // is logged and gives false instead of throwing to the host.
      const option: InitConfig = withoutNulls(typeof argument === 'string' ? parseJson(argument) : argument);
      const { client } = option.env;
      // The log switches come before `logHostCall`, so this very call is already logged under
      // them.
      if (client === 'mac' || client === 'win') nativeLog.enableHostLog();
      if (typeof option.saveLogInfo === 'boolean') nativeLog.setVerboseLog(option.saveLogInfo);
      if (String(option.user.serviceHost).toLowerCase().includes('stage')) nativeLog.setStageLog(true);
      nativeLog.logHostCall('initializeKordo', option);
      log.info(`VQ.initializeKordo(${shown(option)})`);
      perfEnd('wait call initializeKordo', { silent: true });
      perfStart('VQ.initializeKordo');
      platform.init(client || 'web');
      editorConfig.init(option);
      startEditor(option, argument);
      perfEnd('VQ.initializeKordo');
      perfStart('wait call setup');
      return true;
    } catch (error) {
      log.error(error);
      return false;
    } finally {
      console.timeEnd('time analysis - initializeKordo耗时');
    }
  },

  /** One call for both steps: initialises the page and hands it the note. */
  setup(given: FullSetupConfig): void {
    const config = withoutNulls(given);
    // A note alone is for the object that `initializeKordo` makes.
    if (!config.rte || !config.env) throw new Error('Call VQ.initializeKordo(config) before VQ.setup(note)');
    log.info(`VQ.fullSetup(${shown(config)})`);
    const initConfig = toInitConfig(config);
    entryObject.initializeKordo(initConfig);
    // Sides that are not given count as 0: `{ left: 24 }` pads the left by 24 and the rest by 0.
    // The right value serves as padding and as margin.
    const { left = 0, right = 0, top = 0, bottom = 0 } = config.env.margin?.note ?? {};
    applyNotePadding({
      paddingLeft: left,
      paddingRight: right,
      paddingTop: top,
      paddingBottom: bottom,
      marginRight: right,
    });
    // The result of `initializeKordo` isn't looked at. If `page.VQ` is still this object, no
    // mediator took over, and calling `setup` on it would come back here.
    if (Object.is(page.VQ, entryObject)) throw new Error('The editor could not be initialised');
    page.VQ.setup(toSetupOption(config));
    page.VQ.config = given;
  },
};
