/*
 * Drives a mind map and an outline in a browser page through one set of operations. A shared
 * abstract class writes a note as a JSON tree inside a hidden element, reads such markup back as
 * plain text, and carries out search, linking and cutting with page commands and keys. The two
 * subclasses differ in the outline flag sent with the note and in how text is opened, selected,
 * removed and pasted. Asking for a link and cutting both return a function that completes the job,
 * so a caller can let something else happen between the two halves.
 */
import type { pageCommands } from '../../src/mindmap/page/pageCommands.ts';
import type { pageQueries } from '../../src/mindmap/page/pageQueries.ts';
import { Editor, type HostWindow, type Note } from './Editor.ts';

/**
 * The table below is keyed by this union, so leaving out a command or query of the page fails type
 * checking. A surplus name would pass, since excess properties are not checked in spread objects.
 */
type PageCall = keyof typeof pageCommands | keyof typeof pageQueries;

/** What the page itself does, whichever of the two it shows. */
const pageCalls: Record<PageCall, true> = {
  ...{ margin: true, 'content.active': true, 'rte.content': true, content: true, createlink: true },
  ...{ createlinkbymenu: true, unlink: true, resources: true, darkmode: true, editNode: true },
  ...{ addCildNode: true, addSiblingNode: true, deleteChildNode: true, zoomin: true, zoomout: true },
  ...{ zoomactual: true, entercallback: true, undo: true, redo: true, snapshotStart: true },
  ...{ snapshotFinish: true, setResourcesBaseUrlList: true, stats: true, count: true, currentstate: true },
  ...{ nodeincludelink: true, copy: true, exportimage: true, rootnodetitle: true, mode: true },
};

interface TreeCore {
  commands: { execs: object; queryValue: object };
}

interface TreeNode {
  name?: string;
  relatedUrl?: { url?: string; title?: string };
  children?: TreeNode[];
}

/**
 * Walks the tree depth first. A missing name or title joins as an empty string, so spacing is
 * uneven: a root "a" with one child "b" gives "a", two spaces, "b" and a space.
 */
const textOfNode = ({ name, relatedUrl, children = [] }: TreeNode): string =>
  [name, relatedUrl?.title, ...children.map(textOfNode)].join(' ');

abstract class TreeEditor extends Editor {
  readonly file = 'mindmap/index';
  readonly area = '#tree__container';
  /**
   * The JSON breaks off after a key, so parsing it throws.
   */
  override readonly unreadable =
    '<vq-note><center style="display:none;">{"id":"1","name":</center></vq-note>';
  protected abstract readonly isOutline: boolean;

  /** Every note has the same ids, so that what is meant for one would find its place in the next. */
  protected markupOf({ words, link }: Note): string {
    const children = words.map((name, i) => ({ id: `c${i}`, name, parent: '1' }));
    const tree = { id: '1', name: link, children };
    return `<vq-note><center style="display:none;">${JSON.stringify(tree)}</center></vq-note>`;
  }

  /**
   * Reads isOutline when called, not at construction: a subclass sets that field after the fields
   * of this class, so a value captured here earlier would be undefined.
   */
  protected payload = ({ guid, readOnly }: Note, vqml: string) => ({
    note: { guid },
    outlineModeEnabled: this.isOutline,
    rte: { vqml, locale: 'en', active: !readOnly, platform: this.isPhone ? 'android' : 'windows' },
  });

  /**
   * Parsing happens in the page because DOMParser belongs to the browser; textContent gives the
   * JSON although the element is hidden.
   */
  async textOf(markup: string): Promise<string> {
    const tree = await this.page.evaluate(
      text => new DOMParser().parseFromString(text, 'text/html').querySelector('center')!.textContent!,
      markup,
    );
    return textOfNode(JSON.parse(tree));
  }

  /** Once a note stands: it asks the page for those of the map or the outline. */
  async commandNames(): Promise<string[]> {
    const own = await this.page.evaluate(() => {
      const { commands } = (window as unknown as HostWindow).VQ.editorDelegator as never as TreeCore;
      return Object.keys({ ...commands.execs, ...commands.queryValue });
    });
    // The Set drops names that both the table and the editor's own commands contain.
    return [...new Set([...Object.keys(pageCalls), ...own])];
  }

  hasChanges = () => this.call<boolean>('queryCommandState', 'rte.changes');
  setReadOnly = (on: boolean) => this.exec('content.active', !on);

  /**
   * The word has to occur in the note, or the wait for a highlight times out.
   */
  async search(word: string): Promise<void> {
    await this.exec('find', JSON.stringify([word]));
    await this.page.locator('.highlight').first().waitFor();
  }

  endSearch = () => this.exec('destroyhighlightbar');

  async putCaretAfter(word: string): Promise<void> {
    await this.press(word);
    await this.openText();
    await this.page.waitForFunction(wanted => {
      const field = document.activeElement as HTMLElement;
      return field.isContentEditable && field.textContent!.includes(wanted);
    }, word);
    // End goes to the end of the line, so the caret lands right after the word when the line ends
    // with it.
    await this.page.keyboard.press('End');
  }

  protected async openText(): Promise<void> {}

  override async finishWriting(): Promise<void> {
    await this.exec('cancelediting');
  }

  /** The host's dialog for a node's link. */
  async ask(word: string, stranger: string) {
    await this.putCaretAfter(word);
    await this.exec('createlinkbymenu');
    return () => this.exec('createlink', { type: 'link', url: 'https://late.example/', title: stranger });
  }

  async cut(word: string) {
    await this.press(word);
    await this.selectForCut();
    await this.selectionIsKnown(word);
    // The content is read before it is removed; its plain text goes back under the key plaintext.
    const copied = JSON.parse(await this.copy());
    await this.remove();
    return () => this.paste({ ...copied, plaintext: copied.plain });
  }

  protected abstract selectForCut(): Promise<unknown>;
  protected abstract remove(): Promise<unknown>;
  protected abstract paste(copied: object): Promise<unknown>;
}

export class MindMap extends TreeEditor {
  protected readonly isOutline = false;

  protected override async openText(): Promise<void> {
    await this.exec('editNode');
  }

  protected selectForCut = () => this.exec('cancelediting');
  protected remove = () => this.exec('deleteChildNode');

  protected async paste(copied: object) {
    // The cut node is gone by now, so another one is pressed first to give the paste a place.
    await this.press('link');
    await this.exec('cancelediting');
    await this.exec('paste', copied);
  }
}

export class Outline extends TreeEditor {
  protected readonly isOutline = true;

  protected async selectForCut() {
    // The keys go to whatever has focus, so the selection waits until that is editable text.
    await this.page.waitForFunction(() => (document.activeElement as HTMLElement).isContentEditable);
    await this.page.keyboard.press('End');
    await this.page.keyboard.press('Shift+Home');
  }

  protected remove = () => this.page.keyboard.press('Backspace');
  protected paste = (copied: object) => this.exec('paste', copied);
}
