/*
 * Publishes the class and one QZPageBridge made from it, unless one exists, so a second run keeps
 * the first.
 */
import { publish } from '../../page/clipperWindow';
import { QZClipperBridge } from '../../site/QZClipperBridge';

publish('QZClipperBridge', QZClipperBridge);
if ((globalThis as { QZPageBridge?: unknown }).QZPageBridge) {
  console.log('there is existing a QZClipperBridge instance.');
} else {
  publish('QZPageBridge', new QZClipperBridge());
  console.log('initialize a QZClipperBridge');
}
