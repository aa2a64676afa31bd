/*
 * Carries style-sheet requests out to the host and its answers back to a single stored handler,
 * which has to be registered before an answer can reach it. Failures in either direction are
 * logged, not thrown.
 */
import type { Bridge, TextResourceResponse } from '../page/clipperWindow';
import { clipperWindow } from '../page/clipperWindow';
import { hasOwn } from '../page/hasOwn';

const styleSheetAnswers = 'content_textResource';

/** The bridge of the top page, whose host object takes addresses and answers with style sheets. */
export function createBridge(): Bridge {
  const bridge: Bridge = {
    handler: null,

    addMessageHandlers(handlers) {
      // Other sets of handlers leave the stored one alone; a later set with this key replaces it.
      if (hasOwn(handlers, styleSheetAnswers)) bridge.handler = handlers[styleSheetAnswers];
    },

    sendToExtension(message) {
      if (!message?.href) return;
      try {
        clipperWindow.PageClipInterface!.getResource(message.href);
      } catch (error) {
        console.log(`failure in sendToExtension ${error} \n`);
        return false;
      }
    },

    handleResourceResponse(response: TextResourceResponse) {
      try {
        // With no handler yet, this call throws on null and ends up in the log.
        bridge.handler!(response);
        console.log(`handleResourceResponse sent to handler href${response.href}`);
      } catch (error) {
        console.log(`failure in handleResourceResponse ${error} \n`);
      }
    },

    articleReady(url) {
      clipperWindow.PageClipInterface!.articleReady(url);
    },

    addKeyboardHandlers() {},
  };
  return bridge;
}
