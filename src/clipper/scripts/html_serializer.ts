/*
 * Publishes HtmlSerializer, and supplies Browser and SAFARI only where no usable value exists yet,
 * so earlier ones stay.
 */
import { clipperWindow, publish } from '../page/clipperWindow';
import { createFrameBridge } from '../serializer/frameBridge';
import { HtmlSerializer } from '../serializer/HtmlSerializer';

// An element with that id is no bridge.
if (typeof clipperWindow.Browser?.addMessageHandlers !== 'function') publish('Browser', createFrameBridge());
if (clipperWindow.SAFARI === undefined) publish('SAFARI', false);
publish('HtmlSerializer', HtmlSerializer);
