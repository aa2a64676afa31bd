/*
 * Turns store actions into plain calls: the create and update helpers dispatch what they build at
 * once and return its result, while a short message first waits to learn what the host supports.
 */
import type { DeferredAction } from '../../../common/store/slice';
import * as actions from '../store/actions';
import { dispatchToStore } from '../store/editorStore';
import { pageCommands } from './pageCommands';

const dispatching =
  <Args extends unknown[], Result>(create: (...args: Args) => DeferredAction<Result>) =>
  (...args: Args): Result =>
    dispatchToStore(create(...args));

async function hostVersionOf(capability: string): Promise<unknown> {
  try {
    // Awaited here because a bare return would let a rejection slip past the catch; as null, it
    // leads to the page's toast.
    return await pageCommands().query('platform-version-for', capability);
  } catch {
    return null;
  }
}

export const popupHelpers = {
  createTablePopup: dispatching(actions.createTablePopup),
  createTimePicker: dispatching(actions.createTimePicker),
  createSelect: dispatching(actions.createSelect),
  updateTableSelect: dispatching(actions.updateTableSelect),
  createContactPopup: dispatching(actions.createContactPopup),
  updateContact: dispatching(actions.updateContact),
  createMenu: dispatching(actions.createMenu),

  /** Shows a short message with an action: by the host where it can, else as a toast of the page. */
  async notifyAction(options: actions.ToastRecord): Promise<unknown> {
    // Written into the caller's own object, so a second call with that object keeps the same type.
    options.type ||= String(Math.random());
    options.messageText ||= '';
    const { type, messageText, actionText, actionCallback, timeout, style } = options;
    // Only the string '1' selects the host; the number 1 or null gives a toast.
    if ((await hostVersionOf('actionNotification')) !== '1')
      return dispatchToStore(
        actions.createToast({ type, messageText, actionText, actionCallback, timeout, style }),
      );
    return pageCommands().run('platform-use', {
      type: 'actionNotification',
      payload: { type, messageText, actionText, timeout },
      // The payload carries no function, so the action runs here once the host answers 'action'.
      callback: (answer?: { result?: string }) => {
        if (answer?.result === 'action' && typeof actionCallback === 'function') actionCallback();
      },
    });
  },
};
