/*
 * Sends every event type but the editor's own through the translators and compares what the host
 * is told with a snapshot. Each event carries the same overfull `given`, so a payload that lets a
 * foreign field through shows up in its line.
 */
import { expect, test, vi } from 'vitest';
import { EventType } from '../../base/field/eventTypes';
import { startEditor } from '../testing/startEditor';
import { translateEvents, translateRealtimeEvents } from './notifications';

/** All that any of the events can bring along. */
const given = {
  ...{
    reason: { readOnly: true },
    data: { href: 'h' },
    cryptInfo: [{ id: 'c' }],
    style: { state: { bold: true } },
  },
  ...{ code: 1, syncMetadata: 'm', id: 'i', src: 's', reference: 'r', props: { hash: 'p' }, name: 'n' },
  ...{ tagname: 'IMG', module: 'image', connected: true, error: { code: 2 } },
};
/**
 * A type that is added to `EventType` and not listed among these gets a line of its own below, and
 * the snapshot fails until someone has decided whether the host should hear of it.
 */
const {
  BEFORESELECTIONCHANGE,
  EDIT_MODE_CHANGED,
  LINKS_CREATED,
  LOAD,
  SELECTIONCHANGE,
  UNLOAD,
  ZOOM_CHANGED,
} = EventType;
/** These are the editor's own. */
const own: string[] = [
  ...[BEFORESELECTIONCHANGE, EDIT_MODE_CHANGED, LINKS_CREATED, LOAD, SELECTIONCHANGE, UNLOAD, ZOOM_CHANGED],
];

test('the host hears of each event by its name, with all that belongs to it and nothing else', async () => {
  // What reaches the global `VQ` goes nowhere; only the `notify` below fills `told`.
  vi.stubGlobal('VQ', { notify() {}, notifyAsync() {} });
  const editor = await startEditor('<vq-note><div>a</div></vq-note>');
  const told: string[] = [];
  // `JSON.stringify` leaves out fields that are undefined, and writes the wrapped string that a
  // realtime event passes on as plain `"m"`.
  const notify = (name: string, info?: unknown) => void told.push(`${name} ${JSON.stringify(info)}`);
  // All four settings are on, since an image event whose setting is off gets no listener and would
  // leave its line empty.
  translateEvents(editor, { imageClickEvents: true, annotate: true, preview: true, rotate: true }, {
    notify,
  } as never);
  translateRealtimeEvents(editor, { notify } as never);
  const ofRealtime = [
    ...['realtimeSetupDone', 'realtimeConnectStateChanged', 'realtimeNoteSavedNotification'],
    ...['realtimeSessionEstablished', 'realtimeErrorHandler', 'reload', 'resourceNeedsUpdate'],
  ];
  const lines: string[] = [];
  for (const type of [...Object.values(EventType).filter(type => !own.includes(type)), ...ofRealtime]) {
    // Emptied in place, because `notify` holds on to this same array.
    told.length = 0;
    editor.dispatchEvent(type, given);
    // Most translations tell the host from a timer. Without this wait their lines would be read
    // while still empty, and the calls would come too late for the event that caused them.
    await new Promise(resolve => setTimeout(resolve, 5));
    lines.push(`${type}: ${told.join(', ')}`);
  }
  editor.cleanup();
  expect(lines).toMatchInlineSnapshot(`
    [
      "actionDenied: actionDenied {"readOnly":true}",
      "analytics: analytics {"href":"h"}",
      "blur: focusChanged {"focus":false,"module":"content"}",
      "contentloaded: contentLoaded {"module":"content"}",
      "cryptdoubleclick: doubleClicked {"id":"i","src":"s"}",
      "decrypt: decrypt [{"id":"c"}]",
      "delayedchange: contentChanged {"module":"content","isEmpty":false,"canCreateTemplate":true}",
      "encrypt: encrypt [{"id":"c"}]",
      "focus: focusChanged {"focus":true,"module":"content","showInput":true}",
      "annotate: annotate {"module":"image","src":"s","tagname":"IMG"}",
      "imageclick: clicked {"name":"n","src":"s","tagname":"IMG","reference":"r"}",
      "imagedoubleclick: doubleClicked {"name":"n","src":"s","tagname":"IMG","reference":"r"}",
      "preview: preview {"module":"image","src":"s","tagname":"IMG"}",
      "rotate: rotate {"module":"image","src":"s","tagname":"IMG"}",
      "linkclick: openLink {"href":"h"}",
      "printready: printReady {"module":"print"}",
      "resourcesChanged: resourcesChanged {}",
      "resourcedoubleclick: doubleClicked {"src":"s","reference":"r"}",
      "resourcereloadclick: reloadClicked {"props":{"hash":"p"}}",
      "shutdowncomplete: shutdownComplete {"code":1,"syncMetadata":"m"}",
      "stylechanged: styleChanged {"state":{"bold":true},"module":"content"}",
      "realtimeSetupDone: realtimeSetupDone {}",
      "realtimeConnectStateChanged: realtimeConnectStateChanged {"connected":true}",
      "realtimeNoteSavedNotification: realtimeNoteSavedNotification "m"",
      "realtimeSessionEstablished: realtimeSessionEstablished "m"",
      "realtimeErrorHandler: realtimeErrorHandler {"code":2}",
      "reload: reload {}",
      "resourceNeedsUpdate: resourceNeedsUpdate {"props":{"hash":"p"}}",
    ]
  `);
});
