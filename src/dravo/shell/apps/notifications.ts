/*
 * Turns the editor's events into `notify` calls to the host. Tables give, for an event type, the
 * host's name for it and a function that draws the payload from the event and the editor;
 * `translate` adds one listener for each entry. Analytics has a listener of its own, without a
 * table entry.
 */
import type { Notify } from '../../../common/host/mediator/MediatorApp';
import { isEmpty } from '../../base/dom/emptiness';
import type { Editor } from '../../base/editor/Editor';
import type { FieldEvent } from '../../base/field/EditableField';
import { EventType } from '../../base/field/eventTypes';

/**
 * A field that the event lacks is still a key of the result, with the value undefined: an event
 * with only `code: 1` gives `{ code: 1, syncMetadata: undefined }`.
 */
const pick = (event: FieldEvent, ...names: string[]) =>
  Object.fromEntries(names.map(name => [name, event[name]]));

/**
 * Without `info`, the host gets an empty object.
 */
type Translation = [name: string, info?: (event: FieldEvent, editor: Editor) => unknown];

/** The editor's events as the host hears of them. */
const always: Record<string, Translation> = {
  [EventType.DELAYEDCHANGE]: [
    'contentChanged',
    (_, editor) => ({
      module: 'content',
      isEmpty: isEmpty(editor.field),
      canCreateTemplate:
        editor.isSupportedCommand('createtemplate') && editor.queryCommandEnabled('createtemplate'),
    }),
  ],
  [EventType.FOCUS]: [
    'focusChanged',
    (_, editor) => ({ focus: true, module: 'content', showInput: editor.showVirtualKeyboardOnFocus }),
  ],
  [EventType.BLUR]: ['focusChanged', () => ({ focus: false, module: 'content' })],
  [EventType.STYLE_CHANGED]: ['styleChanged', ({ style }) => ({ ...Object(style), module: 'content' })],
  [EventType.PRINT_READY]: ['printReady', () => ({ module: 'print' })],
  [EventType.ENCRYPT]: ['encrypt', ({ cryptInfo }) => cryptInfo],
  [EventType.DECRYPT]: ['decrypt', ({ cryptInfo }) => cryptInfo],
  [EventType.CONTENT_LOADED]: ['contentLoaded', () => ({ module: 'content' })],
  [EventType.ACTION_DENIED]: ['actionDenied', ({ reason }) => reason],
  [EventType.SHUTDOWN_COMPLETE]: ['shutdownComplete', event => pick(event, 'code', 'syncMetadata')],
  [EventType.RESOURCES_CHANGED]: ['resourcesChanged'],
  [EventType.LINK_CLICK]: ['openLink', ({ data }) => data],
  [EventType.CRYPT_DOUBLECLICK]: ['doubleClicked', event => pick(event, 'id', 'src')],
  [EventType.RESOURCE_DOUBLECLICK]: ['doubleClicked', event => pick(event, 'src', 'reference')],
  [EventType.RESOURCE_RELOADCLICK]: ['reloadClicked', event => pick(event, 'props')],
};

const clicked = (event: FieldEvent) => pick(event, 'name', 'src', 'tagname', 'reference');
/**
 * Unlike a click, a request names the module and leaves out `name` and `reference`.
 */
const requested = (event: FieldEvent) => pick(event, 'module', 'src', 'tagname');

/** Only for hosts that ask for them. */
const images: Record<string, [setting: string, ...Translation]> = {
  [EventType.IMAGE_CLICK]: ['imageClickEvents', 'clicked', clicked],
  [EventType.IMAGE_DOUBLECLICK]: ['imageClickEvents', 'doubleClicked', clicked],
  [EventType.IMAGE_ANNOTATE]: ['annotate', EventType.IMAGE_ANNOTATE, requested],
  [EventType.IMAGE_PREVIEW]: ['preview', EventType.IMAGE_PREVIEW, requested],
  [EventType.IMAGE_ROTATE]: ['rotate', EventType.IMAGE_ROTATE, requested],
};

/**
 * The keys serve twice, as the editor's event type and as the name that the host hears, so
 * renaming one changes both sides.
 */
const realtime: Record<string, Translation[1]> = {
  realtimeSetupDone: undefined,
  realtimeConnectStateChanged: event => pick(event, 'connected'),
  realtimeNoteSavedNotification: ({ syncMetadata }) => syncMetadata,
  realtimeSessionEstablished: ({ syncMetadata }) => syncMetadata,
  realtimeErrorHandler: ({ error }) => error,
  reload: undefined,
  resourceNeedsUpdate: event => pick(event, 'props'),
};

function translate(editor: Editor, notify: Notify, type: string, [name, info]: Translation): void {
  editor.on(type, event => {
    // Worked out while the event is being handled, not when the host is told: by then the field or
    // the focus may have changed.
    const payload = info?.(event, editor);
    // `Object` turns undefined and null into `{}` and hands an object on as it is. A string such
    // as `syncMetadata` becomes a `String` object, which JSON writes as a plain string.
    const tell = () => notify(name, Object(payload));
    // A change has waited already, and must be told before its note ends.
    if (type === EventType.DELAYEDCHANGE) tell();
    // Once the current call has returned; after that, the host would take it for the next note's.
    else editor.life.setTimeout(tell);
  });
}

export function translateRealtimeEvents(editor: Editor, { notify }: { notify: Notify }): void {
  for (const [name, info] of Object.entries(realtime)) translate(editor, notify, name, [name, info]);
}

export function translateEvents(
  editor: Editor,
  imageConfig: Record<string, unknown>,
  { notify }: { notify: Notify },
): void {
  for (const [type, translation] of Object.entries(always)) translate(editor, notify, type, translation);
  // The settings are read once, here: switching one on in `imageConfig` later adds no listener.
  for (const [type, [setting, ...translation]] of Object.entries(images))
    if (imageConfig[setting]) translate(editor, notify, type, translation);
  // Told at once, with no timer between, and `{}` stands in for missing data.
  editor.on(EventType.ANALYTICS, ({ data }) => notify('analytics', Object(data)));
}
