/*
 * Turns the kordo program into one for a note with a recording, by spreading it and replacing what
 * differs. A call from the page goes first to the handlers here, and to kordo when none has its
 * name. Handlers answer by running commands on the page. The transcript is held once for the
 * module, so a renamed speaker keeps the name when the page is set up again.
 */
import type { MediaNotifications } from '../../src/mediaPage/base/hostChannels';
import type { MediaPageBridge, MediaPageCommands } from '../../src/mediaPage/bridge/MediaPageBridge';
import { askText } from './dialogs';
import { kordo } from './kordo';
import { hear, type Listeners } from './pageMessages';
import type { HostContext } from './program';

const done = { convertStatus: 'FINISHED', polishStatus: 'FINISHED' } as const;

let dialogueData = [
  { speaker: 0, time: '00:00', content: 'Shall we begin?', startMs: 0, endMs: 4000 },
  {
    speaker: 1,
    time: '00:04',
    content: 'Yes. There are three things to talk about.',
    startMs: 4000,
    endMs: 12_000,
  },
  {
    speaker: 0,
    time: '00:12',
    content: 'Then let us take them in their order.',
    startMs: 12_000,
    endMs: 24_000,
  },
].map(entry => ({ ...entry, speakerName: '' }));

type Commands = MediaPageBridge['commands'];

/**
 * Does nothing once the host has no page, which matters for callers that run from a timer. A page
 * that is there must already have its MP object.
 */
const run = <Name extends keyof Commands>(
  host: HostContext,
  command: Name,
  payload: Parameters<Commands[Name]>[0],
) => (host.page as (Window & { MP: MediaPageCommands }) | null)?.MP.execCommand(command, payload);

const handlers: Listeners<MediaNotifications> = {
  mediaPageReady(_, host) {
    const { note, settings, page } = host;
    // Another page has taken its place.
    if (!page) return;
    run(host, 'setupMediaPage', {
      client: settings.client,
      wjurl: '../kordo-framed.html',
      serverUrl: page.location.origin,
      auth: 'local',
      userId: 1,
      serviceLevel: 1,
      showTrigger: true,
      margin: { top: 8, bottom: 8, left: 16, right: 16 },
      lang: settings.locale === 'en' ? 'en' : 'zh',
      darkMode: settings.darkmode,
      mediaData: {
        id: 'recording',
        noteId: note?.guid,
        hash: 'sample',
        filesize: 1,
        title: note?.title,
        contentClass: 'VOICE_NOTE',
        status: { convertStatus: 'NOT_START', polishStatus: 'NOT_START' },
      },
      originalContentData: { dialogueData },
    });
  },
  startMediaConvert(_, host) {
    // Reports progress at once and the finished state three seconds later, to whatever page the
    // host has by then.
    run(host, 'statusChange', { convertStatus: 'IN_PROGRESS', polishStatus: 'NOT_START' });
    setTimeout(() => run(host, 'statusChange', done), 3000);
  },
  async renameSpeaker({ speakerId, speakerName }, host) {
    const name = await askText(host.ask, 'Rename the speaker', 'Name', speakerName);
    if (!name) return;
    // Builds a new list in which each entry of that speaker has the name: speaker 0 changes the
    // first and third entries. An empty answer has ended the handler before this.
    dialogueData = dialogueData.map(entry =>
      entry.speaker === speakerId ? { ...entry, speakerName: name } : entry,
    );
    run(host, 'setOriginalContentData', { dialogueData });
  },
};

/** A note with a recording. The note itself stands in the page's frame and is driven like any other. */
export const media: typeof kordo = {
  ...kordo,
  id: 'media',
  name: 'Recording',
  actions: [],
  // The page around the note has colours too.
  setDarkmode: undefined,
  page: () => 'ai_media/index.html',
  onCall(object, method, args, host) {
    const [name, info] = args;
    // Own keys only, so a name such as "toString" goes on to kordo, as does a missing one.
    if (!Object.hasOwn(handlers, name ?? '')) return kordo.onCall(object, method, args, host);
    // The timer lets the page's call return first. Parsing waits too, so malformed JSON throws
    // here and not into the page.
    setTimeout(() => hear(handlers, name, JSON.parse(info), host));
  },
};
