import type { Node } from 'prosemirror-model';
import { getLogger } from '../../../common/log/loggers';

export interface SavedForms {
  vqmlString?: string;
  yDocString?: string;
  commentYDocString?: string;
}

/** The note element alone; what stands around it takes no part in comparisons. */
function rootSlice(vqml: string): string {
  const start = vqml.indexOf('<vq-note');
  const end = vqml.lastIndexOf('</vq-note>');
  return start < 0 || end < start ? vqml : vqml.slice(start, end + '</vq-note>'.length);
}

/** Besides the one that was loaded. */
const mostSaved = 3;

/**
 * What the host saved last: the note's markup, its shared document and the comment document. A form takes
 * part in comparisons once it was initialised.
 */
export class ChangeState {
  private static instance?: ChangeState;

  private writeLoaded?: () => string;
  private savedVQML?: string;
  /** The note as it was read from the host's markup, and as the host has asked for it since, the last first. */
  private docs: Node[] = [];
  prevYDocString?: string;
  prevCommentYDocString?: string;
  VQMLStringInitReady?: boolean;
  yDocStringInitReady?: boolean;
  commentYDocStringInitReady?: boolean;

  constructor() {
    if (ChangeState.instance) {
      getLogger().warn('The instance changestate is already existed, use ChangeState.getInstance().');
      // biome-ignore lint/correctness/noConstructorReturn: there is one for the page
      return ChangeState.instance;
    }
    ChangeState.instance = this;
  }

  get loadedDoc(): Node | undefined {
    return this.docs.at(-1);
  }

  get savedDoc(): Node | undefined {
    return this.docs[0];
  }

  /** What other devices may still have of the note. */
  get olderDocs(): readonly Node[] {
    return this.docs.slice(1);
  }

  loaded(doc: Node): void {
    this.docs = [doc];
  }

  saved(doc: Node): void {
    const { docs } = this;
    if (doc !== docs[0]) this.docs = [doc, ...docs.slice(0, -1).slice(0, mostSaved - 1), ...docs.slice(-1)];
  }

  get prevVQMLString(): string | undefined {
    if (this.writeLoaded) {
      this.savedVQML = rootSlice(this.writeLoaded());
      this.writeLoaded = undefined;
    }
    return this.savedVQML;
  }

  static getInstance(): ChangeState {
    return ChangeState.instance ?? new ChangeState();
  }

  static clearInstance(): void {
    ChangeState.instance = undefined;
  }

  static forceCreateInstance(): ChangeState {
    ChangeState.clearInstance();
    return ChangeState.getInstance();
  }

  /** Markup that nobody asks for needn't be written: a function is only called on the first comparison. */
  initVQMLString(vqml: string | (() => string)): void {
    this.writeLoaded = typeof vqml === 'string' ? () => vqml : vqml;
    this.VQMLStringInitReady = true;
  }

  initYDocString(encoded: string): void {
    this.prevYDocString = encoded;
    this.yDocStringInitReady = true;
  }

  initCommentYDocString(encoded: string): void {
    this.prevCommentYDocString = encoded;
    this.commentYDocStringInitReady = true;
  }

  setPrevString({ vqmlString, yDocString, commentYDocString }: SavedForms): void {
    if (vqmlString !== undefined) {
      this.savedVQML = rootSlice(vqmlString);
      this.writeLoaded = undefined;
    }
    if (yDocString !== undefined) this.prevYDocString = yDocString;
    if (commentYDocString !== undefined) this.prevCommentYDocString = commentYDocString;
  }

  hasChangesVQML(vqml: string): boolean {
    return rootSlice(vqml) !== this.prevVQMLString;
  }

  hasChangesYDoc(encoded: string): boolean {
    return encoded !== this.prevYDocString;
  }

  hasChangesCommentYDoc(encoded: string): boolean {
    return encoded !== this.prevCommentYDocString;
  }

  contentHasChanges({ vqmlString, yDocString, reset = true }: SavedForms & { reset?: boolean }): boolean {
    const changed =
      (vqmlString !== undefined && !!this.VQMLStringInitReady && this.hasChangesVQML(vqmlString)) ||
      (yDocString !== undefined && !!this.yDocStringInitReady && this.hasChangesYDoc(yDocString));
    if (reset) this.setPrevString({ vqmlString, yDocString });
    return changed;
  }

  commentHasChanges({
    commentYDocString = '',
    reset = true,
  }: SavedForms & { reset?: boolean } = {}): boolean {
    const changed = !!this.commentYDocStringInitReady && this.hasChangesCommentYDoc(commentYDocString);
    if (reset) this.setPrevString({ commentYDocString });
    return changed;
  }
}
