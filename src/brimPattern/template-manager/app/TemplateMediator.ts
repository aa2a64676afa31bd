import { Mediator } from '../../../common/host/mediator/Mediator';
import { getLogger } from '../../../common/log/loggers';
import type { TemplateManagerStore } from '../store/TemplateManagerStore';
import { loadViews } from './loadViews';
import { setFilterText } from './managerStore';
import type { DialogAnswer } from './showTemplateDialog';

/** The page's `TM`. */
export class TemplateMediator extends Mediator {
  readonly notifyFromTemplateManager = this.notify;
  readonly notifyAsyncFromTemplateManager = this.notifyAsync;
  /** A page that is going to show the list waits for this, and can offer another try. */
  readonly loadViews = loadViews;
  /** Of the list, once one is shown. */
  templateStore?: TemplateManagerStore;
  /** The host of an embedded manager answers the latest dialog of each kind here. */
  resolveUpdateTemplate?: (answer: DialogAnswer) => void;
  resolveDeleteTemplate?: (answer: DialogAnswer) => void;

  /** The search field belongs to the page around the list, and may be in use before the list is there. */
  updateTemplateFilter(text: string): void {
    setFilterText(text);
  }

  getHostInterface() {
    return {
      setLogLevel(level: Parameters<Mediator['log']['setLevel']>[0]) {
        getLogger().setLevel(level);
        getLogger().rebuild();
      },
      setup: this.setup.bind(this),
      cleanup: this.cleanup.bind(this),
      execCommand: this.execCommand.bind(this),
      queryCommandEnabled: this.queryCommandEnabled.bind(this),
      queryCommandValue: this.queryCommandValue.bind(this),
      queryCommandState: this.queryCommandState.bind(this),
    };
  }
}
