/*
 * Registers the assistant with the editor as one object: commands under their names, a popover
 * panel and a factory of plugins. The command modules come with this one through plain imports,
 * while the popover's module waits behind a dynamic import until the panel's `load` is called.
 */
import type { EditorFeature } from '../base/editor/EditorFeature';
import { aiClientEnableCommand, aiConfigCommand } from './commands/aiConfigCommands';
import { aiContinueCommand } from './commands/aiContinueCommand';
import { aiInsertResultCommand } from './commands/aiInsertResultCommand';
import { aiMenuCommand, aiRequestParamsCommand } from './commands/aiQueryCommands';
import { aiFormatRequestCommand, aiFormatResultCommand } from './commands/formatCommands';
import { aiCommand } from './commands/offerAI';
import {
  aiRefreshCustomConfigCommand,
  aiRequestCommand,
  aiStopCommand,
  aiWriteResultCommand,
} from './commands/writerCommands';
import { aiHelperPlugin } from './gateway/aiHelperPlugin';

/** The writing assistant. */
export const aiFeature: EditorFeature = {
  commands: {
    ai: aiCommand,
    aiClientEnable: aiClientEnableCommand,
    aiConfig: aiConfigCommand,
    aiContinue: aiContinueCommand,
    aiInsertResult: aiInsertResultCommand,
    aiMenu: aiMenuCommand,
    aiRefreshCustomConfig: aiRefreshCustomConfigCommand,
    aiRequest: aiRequestCommand,
    aiStop: aiStopCommand,
    aiWriteResult: aiWriteResultCommand,
    aiRequestParams: aiRequestParamsCommand,
    aiformatresult: aiFormatResultCommand,
    aiformatrequest: aiFormatRequestCommand,
  },
  panels: {
    aiPopover: {
      isShown: state => state.aiPopover.show,
      field: () => 'text',
      // Resolves to the component, not to the module around it. A plain import of the popover
      // above would bring its code in with the commands.
      load: async () => (await import('./popover/AIPopover')).AIPopover,
    },
  },
  plugins: () => [aiHelperPlugin()],
};
