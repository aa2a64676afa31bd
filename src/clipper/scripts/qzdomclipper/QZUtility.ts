/*
 * Publishes the utility class, one instance and the logger, then reports to the page bridge once
 * document and style sheets are ready.
 */
import { publish } from '../../page/clipperWindow';
import { KOVLog } from '../../site/KOVLog';
import type { QZClipperBridge } from '../../site/QZClipperBridge';
import { dbg, QZUtility } from '../../site/QZUtility';

const qzUtility = new QZUtility();
publish('QZUtility', QZUtility);
publish('qzUtility', qzUtility);
publish('KOVLog', KOVLog);
publish('qzLogger', KOVLog);

qzUtility.onDocReady(() => {
  dbg('the document is ready');
  qzUtility.onCSSReady(() => {
    dbg(`the document has ${document.styleSheets.length} style sheets`);
    // Looked up only now, so the bridge may come after this script.
    (globalThis as { QZPageBridge?: QZClipperBridge }).QZPageBridge?.notifyDocReady();
  });
});
