/*
 * Plays the native app for a page that runs in a browser alone. What the page posts is parsed from
 * JSON and given to the listeners of that name. Their answers go back as commands through
 * `page.MP`, or to the framed editor through `page.VQ`, with timers in place of the delays of a
 * real host.
 */
import {
  ConvertStatus,
  type DialogueEntry,
  MediaContentClass,
  type MediaPageSetup,
  type MediaStatus,
  PolishStatus,
} from './base/mediaRecords';
import { type MediaPageBridge, page } from './bridge/MediaPageBridge';

type Listener = (info: Record<string, unknown>) => void;

const done: MediaStatus = { convertStatus: ConvertStatus.FINISHED, polishStatus: PolishStatus.FINISHED };

const sampleSetup = (contentClass: string): MediaPageSetup => ({
  client: 'mac',
  wjurl: '../kordo-framed.html',
  serverUrl: location.origin,
  auth: 'placeholder-token',
  userId: 1,
  serviceLevel: 1,
  showTrigger: true,
  margin: { top: 8, bottom: 8, left: 16, right: 16 },
  lang: 'zh',
  mediaData: {
    id: 'resource',
    noteId: 'note',
    hash: '0'.repeat(32),
    filesize: 1,
    title: 'Sample',
    contentClass,
    status: { convertStatus: ConvertStatus.IN_PROGRESS, polishStatus: PolishStatus.NOT_START },
  },
});

let dialogueData: DialogueEntry[] = [
  { speaker: 0, time: '00:00', content: '我们开始吧。', startMs: 0, endMs: 4000 },
  { speaker: 1, time: '00:04', content: '好的，先看第一项。', startMs: 4000, endMs: 9000 },
  { speaker: 0, time: '00:09', content: '这一项由我来介绍。', startMs: 9000, endMs: 15_000 },
];

/**
 * The bridge sets `page.MP` in its constructor; a command that comes earlier is dropped without a
 * word.
 */
const run = (command: string, payload?: unknown) => page.MP?.execCommand(command, payload);

/** What the native app does once the framed editor stands: it opens the note there. */
function openNote(): void {
  // Read at the time of the call. The bridge installs `VQ` before it sends `ready`, so it is there
  // when that notification leads here.
  const { VQ } = page;
  VQ?.initializeKordo?.({
    rte: { locale: 'zh_CN', showNoteHeader: false },
    env: { client: 'mac' },
    user: {},
  });
  VQ?.setup?.({
    guid: 'note',
    title: 'Sample',
    contentClass: '',
    source: '',
    vqml: '<div>示例</div>',
    editable: true,
  });
}

const listeners = new Map<string, Listener[]>();

const answers: Record<string, Listener> = {
  mediaPageReady() {
    // The order counts. The setup takes away an original content it doesn't bring itself, so the
    // dialogue has to follow it, and `statusChange` does nothing before there is media data.
    setTimeout(() => run('setupMediaPage', sampleSetup(MediaContentClass.VOICE_NOTE)), 300);
    setTimeout(() => run('setOriginalContentData', { content: '', dialogueData }), 600);
    setTimeout(() => run('statusChange', done), 900);
  },
  startMediaConvert() {
    run('statusChange', { convertStatus: ConvertStatus.IN_PROGRESS });
    setTimeout(() => run('statusChange', done), 3000);
  },
  renameSpeaker({ speakerId, speakerName }) {
    const name = prompt(`重命名[${speakerName}]`);
    // Cancelling gives null and changes nothing; an empty name is accepted.
    if (name === null) return;
    // Stored in the module's variable, so that a second renaming builds on the first.
    dialogueData = dialogueData.map(entry =>
      entry.speaker === speakerId ? { ...entry, speakerName: name } : entry,
    );
    run('setOriginalContentData', { content: '', dialogueData });
  },
  ready: openNote,
};

/** Stands in for the native app while the page is developed. */
export function installHost(): void {
  const addListener = (name: string, listener: Listener) =>
    listeners.set(name, [...(listeners.get(name) ?? []), listener]);
  for (const [name, answer] of Object.entries(answers)) addListener(name, answer);
  Object.assign(window, {
    corvantaClient: {
      addListener,
      postNotification(name: string, info: string) {
        // Parsed for each listener separately: none gets an object that another has changed.
        for (const listener of listeners.get(name) ?? []) listener(JSON.parse(info));
      },
    },
  });
}

export function openSimpleNote({ MP }: MediaPageBridge): void {
  MP.execCommand('setupMediaPage', sampleSetup(MediaContentClass.SIMPLE_NOTE));
  // `openNote` does nothing while `page.VQ` is missing, hence the wait for the frame.
  setTimeout(openNote, 3000);
}
