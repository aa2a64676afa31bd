/*
 * Translates events on their way out: some get another name or shape, some are dropped, and the
 * rest pass unchanged to the base class.
 */
import { EventManager } from '../../base/events/EventManager';
import type { ToolbarStatus } from '../store/toolbarStatus';

interface Analytics {
  category?: string;
  action: string;
}

/** The outline's events in the forms that the pages around one that stands alone know. */
export class StandaloneEvents extends EventManager {
  override dispatch(name: string, ...args: unknown[]): void {
    const [info] = args;
    // Two events leave as nodeClicked: this one with its whole info, the real click with the
    // node's id alone.
    if (name === 'editedNodeChanged') super.dispatch('nodeClicked', info);
    else if (name === 'nodeClicked') super.dispatch(name, (info as { id: string }).id);
    else if (name === 'toolbarStatus') {
      const { canEditRichText, canEditNodeIcon, canInsertImage, ...status } = info as ToolbarStatus;
      super.dispatch(name, status);
    } else if (name === 'mindMappingAnalytics') {
      const { category, ...event } = info as Analytics;
      if (event.action === 'insert_link') return;
      // An empty category is left out as well: { category: '', action: 'a' } leaves as { action:
      // 'a' }.
      super.dispatch(name, category && event.action !== 'node_statistics' ? info : event);
    } else if (name !== 'triggerPopupNotify') super.dispatch(name, ...args);
  }
}
