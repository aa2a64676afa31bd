import type { Node } from 'prosemirror-model';
import type { Plugin } from 'prosemirror-state';
import { parseInert } from '../../../common/dom/inertDocument';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { noteLives } from '../../base/editor/noteLives';
import { kordoL10n } from '../../base/l10n/localizer';
import { type NoteInformation, setContentLoaded } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { cutHiddenElements } from '../../base/vqml/staging/hiddenElements';
import { initConvertedForms, initSharedForms } from '../../note/content/savedForms';
import { notePlugins } from './features';
import classes from './unreadableNotice.module.css';

let notice: HTMLElement | undefined;

/** Stands in the note's place while its markup can't be shown. */
function showUnreadableNotice(): void {
  notice ??= document.createElement('div');
  notice.className = classes.notice;
  notice.setAttribute('role', 'alert');
  notice.textContent = kordoL10n.t('Note unreadable');
  document.getElementById('vq-note')?.before(notice);
}

function hideUnreadableNotice(): void {
  notice?.remove();
}

const log = getLogger('noteLoader');

/** Runs from the host's call to the note on screen. */
const loadTimer = 'time analysis - 客户端调用setup到编辑器通知MAC客户端笔记加载完成';
let isTimed = false;

export function startLoadTimer(): void {
  endLoadTimer();
  console.time(loadTimer);
  isTimed = true;
}

function endLoadTimer(): void {
  if (isTimed) console.timeEnd(loadTimer);
  isTimed = false;
}

/** What the loader needs of the editor. */
interface NoteTarget {
  /** Shows the first blocks of a long note; false when the note is short. */
  showFirstScreen(markup: string): boolean;
  generateNoteDoc(markup: string, forceForeign?: boolean): Node;
  showWholeNote(state: { doc: Node; plugins: readonly Plugin[] }): void;
  clearNoteView(): void;
  /** `onShown` runs once the shared document stands in the view. */
  connectRealtime(note: NoteInformation, onShown: () => void, doc?: Node): void;
  clearRte(): void;
}

/** A letter that only keeps an empty line open, or stands for a picture that is gone, is no text. */
function textIn(markup: string): string {
  const text = cutHiddenElements(markup).markup.replace(/<!--.*?-->|<[^>]*>/gs, '');
  return parseInert(text).textContent.replace(/[\s\u200b\ufffc]/g, '');
}

/** Nothing but one empty paragraph. */
const isBlank = ({ childCount, firstChild }: Node) =>
  childCount === 0 || (childCount === 1 && !firstChild?.content.size && !firstChild?.isAtom);

/** After the page has drawn what it holds now, or soon when it draws nothing. */
function afterPaint(task: () => void): void {
  const life = noteLives.current;
  const stopFrame = life.requestFrame(() => life.setTimeout(run));
  const stopTimer = life.setTimeout(run, 200);
  function run() {
    stopFrame();
    stopTimer();
    task();
  }
}

/** Brings the note of the last setup into the view, and knows whether the view may be saved. */
export class NoteLoader {
  /** A setup has arrived whose document isn't built yet. */
  private isWaiting = false;
  /** The first screen of a long note stands, the rest is still to come. */
  private isPartial = false;
  private readonly whenWhole: (() => void)[] = [];

  constructor(private readonly target: NoteTarget) {
    noteLives.onEveryEnd(() => {
      this.isWaiting = false;
      this.isPartial = false;
      this.whenWhole.length = 0;
      hideUnreadableNotice();
      target.clearRte();
    });
  }

  /** Only then the view holds what the host may save or the user edit. */
  get isShown(): boolean {
    return noteLives.current.stands;
  }

  /** A setup has stored its note. */
  expect(): void {
    this.isWaiting = true;
    const { realtime, vqml } = editorStore.getState().noteInformation;
    try {
      this.isPartial = !realtime && this.target.showFirstScreen(vqml);
    } catch {
      // The whole note says what is wrong with it.
      this.isPartial = false;
    }
  }

  /** Runs once the view holds the whole note, which is now unless a long one is being loaded. */
  withWholeNote(task: () => void): void {
    if (this.isPartial) this.whenWhole.push(task);
    else task();
  }

  /** The view holds a whole note. */
  shown(): void {
    this.isWaiting = false;
    noteLives.current.stand();
    endLoadTimer();
    hideUnreadableNotice();
    if (!editorStore.getState().client.contentLoaded) dispatchToStore(setContentLoaded(true));
    for (const task of this.whenWhole.splice(0)) task();
  }

  /** Loads what waits, a long note after its first screen was drawn. */
  loadSoon(): void {
    if (this.isPartial) afterPaint(() => this.loadWaiting());
    else this.loadWaiting();
  }

  /** Loads what waits: on the timer after the setup, or earlier when the host already asks for the note. */
  loadWaiting(): void {
    if (this.isWaiting) this.load();
  }

  load(): void {
    const life = noteLives.current;
    this.isWaiting = false;
    this.isPartial = false;
    const note = editorStore.getState().noteInformation;
    const wasShown = this.isShown;
    try {
      this.target.clearRte();
      if (note.realtime) {
        const isConverted = note.realtime.convertToRTE && !wasShown;
        const doc = isConverted ? this.readWhole(note.vqml) : undefined;
        let isConnecting = true;
        const onShown = () => {
          if (life.isOver || !isConnecting) return;
          isConnecting = false;
          if (note.realtime?.convertToRTE) initConvertedForms();
          else initSharedForms();
          this.shown();
        };
        this.target.connectRealtime(note, onShown, doc);
      } else {
        this.showMarkup(note.vqml);
        this.shown();
      }
    } catch (error) {
      log.error('The note could not be loaded:', errorText(error));
      this.fail();
    }
  }

  /** Empties the view and says why. Nothing of it can be edited or saved over the note. */
  fail(): void {
    this.isWaiting = false;
    this.isPartial = false;
    noteLives.current.fail();
    this.target.clearRte();
    endLoadTimer();
    this.target.clearNoteView();
    showUnreadableNotice();
  }

  private showMarkup(markup: string): void {
    this.target.showWholeNote({ doc: this.readWhole(markup), plugins: notePlugins() });
  }

  private readWhole(markup: string): Node {
    const doc = this.read(markup);
    if (isBlank(doc) && textIn(markup)) throw new Error('the document lacks the text of the markup');
    return doc;
  }

  private read(markup: string): Node {
    try {
      return this.target.generateNoteDoc(markup);
    } catch (error) {
      log.error('The note is read block by block:', errorText(error));
      return this.target.generateNoteDoc(markup, true);
    }
  }
}
