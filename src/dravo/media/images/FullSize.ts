/*
 * Carries out the host's answer when something in the note has asked for the whole screen. The
 * request waits in the editor's context with its owner's name, and this command finds that owner
 * in a shared map and lets it draw or clean up. Opening first locks and pins the note, then calls
 * the owner; closing calls the owner first and then gives the note back. The request is dropped
 * from the context at the end, so the next one starts anew.
 */
import type { Untie } from '../../../common/note/NoteLife';
import type { Editor } from '../../base/editor/Editor';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { layoutResizer } from './imageSelection';
import * as preview from './preview';

interface FullSizeRequest {
  action: 'open' | 'close';
  /** What stays for the note. */
  bounds?: Record<'top' | 'left' | 'width' | 'height', number>;
  hash?: string;
}

/** Who draws in the whole screen. */
interface FullSizeOwner {
  /** True: it has drawn its content. */
  fullsizeOpened: (editor: Editor, request: FullSizeRequest) => boolean;
  fullsizeClosed: (editor: Editor) => void;
}

/**
 * Shared by all editors of the page. Adding an owner under a name already taken replaces the
 * former one.
 */
const owners = new Map<string, FullSizeOwner>([['preview', preview]]);

export const addFullSizeOwner = (name: string, owner: FullSizeOwner): void => {
  owners.set(name, owner);
};

const sides = ['top', 'left', 'width', 'height'] as const;

/** The host's answer to a request for the whole screen. Meanwhile the note stands still. */
export class FullSize extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  private unlock: Untie = () => {};

  constructor() {
    super('FullSize', 'fullsize');
  }

  /** What is still open belonged to this editor's note. */
  override unregisterFieldObject(): void {
    const { editor } = this;
    if (editor?.context.fullsize?.enabled) {
      owners.get(editor.context.fullsize.owner)?.fullsizeClosed(editor);
      this.restore();
    }
    // Comes last, because closing and restoring still need the editor.
    super.unregisterFieldObject();
  }

  override execCommand(_: string, request: FullSizeRequest): boolean {
    const editor = this.editor!;
    const { fullsize } = editor.context;
    const owner = owners.get(fullsize?.owner ?? '');
    if (!fullsize || !owner) {
      this.log.warning('Fullsize is missing request owner.');
      return false;
    }
    if (request.action === 'open' && fullsize.enabled) {
      this.log.warning('Fullsize is already opened, blocking redundat command.');
      return false;
    }
    if (request.action === 'close' && !fullsize.enabled) {
      this.log.warning('Fullsize should be closed, blocking wrong command.');
      return false;
    }
    if (request.action === 'open') {
      // The note is pinned before the owner draws. If the owner reports that it drew nothing, the
      // restore below undoes this and the request is gone.
      this.preserve(request.bounds!);
      if (owner.fullsizeOpened(editor, request)) {
        Object.assign(fullsize, { pending: false, enabled: true });
        return true;
      }
      this.restore();
      return false;
    }
    if (request.action !== 'close') return false;
    owner.fullsizeClosed(editor);
    this.restore();
    return true;
  }

  override queryCommandEnabled(_: string, request?: FullSizeRequest): boolean {
    // Opening clears the pending mark, so closing is possible only after it has been set again.
    // Without a request in the context, neither is enabled.
    const { enabled = false, pending = false, owner = '' } = this.editor!.context.fullsize ?? {};
    if (request?.action === 'open')
      return !enabled && pending && Boolean(request.bounds) && owners.has(owner);
    return request?.action === 'close' && enabled && pending;
  }

  override queryCommandValue(): boolean {
    return this.editor!.context.fullsize?.enabled ?? false;
  }

  private preserve(bounds: NonNullable<FullSizeRequest['bounds']>): void {
    const editor = this.editor!;
    const { style } = editor.field;
    document.body.classList.add('fullsize');
    // What is said of editing meanwhile, by the host or once a shared note has come, holds afterwards.
    this.unlock = editor.life.access.lock();
    editor.leaveEditMode();
    style.position = 'fixed';
    style.overflow = 'hidden';
    // The bounds keep the note in its place although it is now fixed and no longer part of the
    // page's flow.
    for (const side of sides) style[side] = `${bounds[side]}px`;
    layoutResizer();
    // Set after the styles: the offset of the page becomes that of the field, which can scroll
    // only once its height is bounded.
    editor.field.scrollTop = editor.context.fullsize?.scrollY ?? 0;
  }

  private restore(): void {
    const editor = this.editor!;
    // Held in a local, since the timer runs later, when another opening may have stored a lock of
    // its own. The scroll offset, too, is read before the context forgets the request.
    const { unlock } = this;
    const { scrollY = 0 } = editor.context.fullsize ?? {};
    for (const name of ['position', 'overflow', ...sides]) editor.field.style.removeProperty(name);
    editor.context.fullsize = undefined;
    window.scrollTo(window.scrollX, scrollY);
    layoutResizer();
    setTimeout(() => {
      document.body.classList.remove('fullsize');
      unlock();
      // Checked after unlocking, so that a note which became read-only meanwhile isn't given the
      // focus. The class and the lock go even if the editor has left.
      if (!this.editor || editor.readOnly) return;
      editor.execCommand('active', true);
      editor.execCommand('focus', true);
    }, 10);
  }
}
