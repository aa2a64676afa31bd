import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteHeader } from '../../base/editor/noteHeader';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { setNavbarState, setNoteTitle } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { componentsCanBeDrawn } from '../../base/views/LazyRoot';
import { snapshots } from './snapshots.carried';

const log = getLogger('snapshot');

/** For a service that doesn't say that the note has left it, and for pictures that never come. */
const longestWait = 3000;

const readingClass = 'snapshotShare';
const noteElement = () => document.getElementById('vq-note');
const headerElement = () => document.querySelector<HTMLElement>('vq-noteheader');

/** Settles when a real-time note has left its service. */
async function disconnect(): Promise<void> {
  const provider = getEditorInstance()?.websocketProvider;
  if (!provider) return;
  const left = new Promise<void>(resolve => {
    provider.onceStatus?.(() => resolve());
    setTimeout(resolve, provider.onceStatus ? longestWait : 0);
  });
  provider.disconnect();
  await left;
}

const run = (name: string, value: unknown) => getEditorInstance()?.execCommand(name, value);

const wait = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/** Pictures that weren't on screen are fetched only now. */
async function picturesAreThere(note: HTMLElement | null): Promise<void> {
  const pictures = [...(note?.querySelectorAll('img') ?? [])];
  const all = Promise.allSettled(pictures.map(picture => picture.decode()));
  await Promise.race([all, wait(longestWait)]);
  // Each gets its height a moment after it has come.
  await wait(50);
}

async function tellReady(left: Promise<void>): Promise<void> {
  const life = noteLives.current;
  await Promise.allSettled([left, componentsCanBeDrawn()]);
  await wait(300);
  const note = noteElement();
  await life.inTime(picturesAreThere(note));
  HostNotifier.send('snapshotReady', {
    success: true,
    height: (note?.clientHeight ?? 0) + (headerElement()?.getBoundingClientRect().height ?? 0),
    width: note?.clientWidth ?? 0,
  });
}

let untie: (() => void) | undefined;

function leaveReading(): void {
  untie?.();
  document.body.classList.remove(readingClass);
  dispatchToStore(setNavbarState(false));
  noteHeader.mount?.();
}

/** The first of three commands by which the host shares a note as pictures: the note as one reads it. */
export const snapshotStartCommand: CommandModule<{ title?: string }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    try {
      // Who is writing a title has the newer one.
      if (value?.title && !editorStore.getState().topMenu.titleFocused)
        dispatchToStore(setNoteTitle(value.title));
      const left = disconnect();
      run('screenshotmode', { start: true });
      run('printmode', true);
      dispatchToStore(setNavbarState(true));
      document.body.classList.add(readingClass);
      noteHeader.mount?.(true);
      untie?.();
      untie = noteLives.current.onEnd(leaveReading);
      void tellReady(left);
    } catch (error) {
      log.error('snapshotStart: 截屏准备失败', error);
      HostNotifier.send('snapshotReady', { success: false, content: 'err2' });
    }
    return true;
  },
};

export const snapshotCommand: CommandModule = {
  execCommand({ dispatch }) {
    if (!dispatch) return true;
    return snapshots().doSnapshot({ header: headerElement(), note: noteElement()! });
  },
};

/** Back to the note as one writes it. */
export const snapshotFinishCommand: CommandModule = {
  execCommand({ dispatch }) {
    if (!dispatch) return true;
    try {
      run('screenshotmode', { start: false });
      run('printmode', false);
      leaveReading();
      // The host page of a phone may have one of its own.
      if (platform.getIsMobileClient()) (globalThis as { cleanupNoteHeader?(): void }).cleanupNoteHeader?.();
      getEditorInstance()?.websocketProvider?.connect();
      return true;
    } catch (error) {
      log.error('snapshotFinish: 恢复截屏前状态失败', error);
      return false;
    }
  },
};
