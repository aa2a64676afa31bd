import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { historyKey } from '../../../common/dom/undo/historyKeys';
import type { Untie } from '../../../common/note/NoteLife';
import { parseJson } from '../../../common/text/parseJson';
import { isBr } from '../../base/dom/nodeKinds';
import { blockAncestor, closest, nextNode } from '../../base/dom/walkNodes';
import { EventType } from '../../base/field/eventTypes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import type { AccentuateOptions } from './Accentuate';
import type { FindOptions, FindResult } from './Find';
import type { FindMatchBox, MatchLocation } from './findInElement';
import { replaceHits } from './replaceHits';
import { SearchPanel, type SearchTab } from './SearchPanel';

interface SearchRequest {
  show?: boolean;
  search?: string;
  currentTab?: SearchTab;
}

/** Writing pauses that long before it is searched for. */
const pause = 200;

/** Who steps through the hits reaches that many, unless the app sets another limit. */
const mostHits = 1000;

const isWritable = (text: Text, field: Node) =>
  field.contains(text) && !closest(text, '[contenteditable="false"]');

/** 1 at the end of a line and 2 at the start of the next are found as 12, but are no 12 to replace. */
function isInOneLine({ startNode, endNode }: MatchLocation): boolean {
  let at: Node = startNode;
  while (at !== endNode && !isBr(at)) at = nextNode(at)!;
  return at === endNode && blockAncestor(startNode) === blockAncestor(endNode);
}

/** How many letters of the note stand before a hit. */
const placeOf = ({ startIndex, startOffset }: MatchLocation) => startIndex + startOffset;

/** The panel that finds text in the note and replaces it. */
export class Search extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private panel?: SearchPanel;
  private cancelSearch?: Untie;
  private items: FindMatchBox[][] = [];
  private index = 0;
  /** The first of the marks that the panel left when the app hid it. */
  private left: Element | null = null;

  constructor() {
    super('dravo.commands.Search');
  }

  /** Replacing is a command of its own, so that it is one step back. */
  override isSupportedCommand(name: string): boolean {
    return name === 'search' || name === '+replace';
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override unregisterFieldObject(): void {
    this.hide();
    super.unregisterFieldObject();
  }

  override execCommand(name: string, value?: SearchRequest | string | boolean): boolean {
    if (name === '+replace') return this.replace(value === true);
    const request = (typeof value === 'string' && value ? parseJson(value) : value) as
      | SearchRequest
      | undefined;
    const { show, search, currentTab } = request ?? {};
    if (show === false) {
      this.withdraw();
      return false;
    }
    this.panel ??= this.build();
    const { panel } = this;
    if (panel.isShown && !Object.keys(request ?? {}).length && panel.find.value) {
      this.search(false);
      return false;
    }
    panel.show();
    panel.showTab(currentTab || 'replace');
    panel.find.focus();
    if (search) panel.find.value = search;
    if (panel.find.value) this.search();
    return false;
  }

  override queryCommandValue(): FindResult | undefined | false {
    if (!this.panel) return false;
    if (this.panel.isShown) return this.search(false);
    // A window of another size asks, and the toolbar: what the panel has left goes, and the app's own marks stay.
    if (this.left?.isConnected) this.accentuate({ clearFirst: true });
    return this.find();
  }

  /** The hits follow what is written in the note. */
  override handleDelayedChange(): void {
    if (this.panel?.isShown && this.panel.find.value) this.search(false);
  }

  private hide(): void {
    this.cancelSearch?.();
    this.index = 0;
    this.items = [];
    this.panel?.hide();
  }

  /** The hits stay marked, at the place that they have without the panel. */
  private withdraw(): void {
    if (this.panel?.isShown) {
      this.panel.giveBackRoom();
      this.search(false);
      this.left = document.querySelector('.vq-find-result');
      this.goOn();
    }
    this.hide();
  }

  private close(): void {
    this.track('click_close');
    this.accentuate({ clearFirst: true });
    this.goOn();
    this.hide();
  }

  /** Who was searching has the hit selected, or is where they were before. */
  private goOn(): void {
    const { panel, editor } = this;
    const { field } = editor!;
    if (!editor!.inEditMode() || !panel!.element.contains(document.activeElement)) return;
    const hit = this.find()?.items?.[this.index]?.[0].rangeInfo;
    // One that reaches into the next line would take both with the next letter.
    if (hit && isInOneLine(hit) && isWritable(hit.startNode, field) && isWritable(hit.endNode, field))
      getSelection()!.setBaseAndExtent(hit.startNode, hit.startOffset, hit.endNode, hit.endOffset);
    else if (!editor!.returnToPlace()) return;
    field.focus({ preventScroll: true });
  }

  private track(label: string): void {
    const data = { category: 'note', action: 'search_replace', label };
    this.editor!.dispatchEvent(EventType.ANALYTICS, { data });
  }

  private accentuate(options: AccentuateOptions): void {
    this.editor!.execCommand('accentuate', options);
  }

  // Searching

  private find(limits?: FindOptions): FindResult | undefined {
    const { find, matchCase } = this.panel!;
    const options = {
      limit: mostHits,
      ...this.editor!.config.find,
      value: find.value,
      caseSensitive: matchCase.checked,
      includeRangeInfo: true,
      ...limits,
    };
    return find.value ? (this.editor!.queryCommandValue('find', options) as FindResult) : undefined;
  }

  /** `from` is the place in the note's text behind which it goes on. */
  private search(scrolls = true, from?: number): FindResult | undefined {
    const { previous, next } = this.panel!;
    this.cancelSearch?.();
    const shown = scrolls ? undefined : this.items[this.index]?.[0].rangeInfo;
    const result = this.find();
    this.items = result?.items ?? [];
    // Others may write above it: the next press replaces what is marked.
    const kept = this.items.findIndex(([{ rangeInfo }]) =>
      from === undefined
        ? rangeInfo!.startNode === shown?.startNode && rangeInfo!.startOffset === shown.startOffset
        : placeOf(rangeInfo!) >= from,
    );
    if (kept >= 0 || from !== undefined) this.index = Math.max(kept, 0);
    const count = this.items.length;
    this.offerReplacing();
    this.panel!.enable(count > 1, previous, next);
    if (!result || this.index >= count) this.index = 0;
    this.highlight(scrolls);
    return result;
  }

  /** A wide table scrolls by itself: the hit may be beyond its edge. */
  private bringIntoTable(): void {
    const words = this.items[this.index]?.[0].rangeInfo?.startNode.parentElement;
    const table = closest(words, 'vq-table .container');
    if (!words || !table) return;
    const { scrollLeft } = table;
    words.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    if (table.scrollLeft !== scrollLeft) this.items = this.find()?.items ?? [];
  }

  private highlight(scrollToSelectedBox = true): void {
    if (scrollToSelectedBox) this.bringIntoTable();
    const { items, index, panel } = this;
    const before = items.slice(0, index).flat().length;
    this.accentuate({
      clearFirst: true,
      boxes: items,
      selectedBoxIndex: items.length ? before : -1,
      scrollToSelectedBox,
    });
    if (scrollToSelectedBox) panel!.uncover(document.querySelector('.vq-find-result-active'));
    const found = items.length ? `${index + 1}/${items.length}` : '0';
    panel!.status.textContent = panel!.find.value ? found : '';
  }

  private step(by: 1 | -1): void {
    const count = this.items.length;
    if (!count) return;
    this.track(by > 0 ? 'click_next' : 'click_last');
    this.index = (this.index + by + count) % count;
    this.highlight();
  }

  private restart(): void {
    this.index = 0;
    this.search();
  }

  // Replacing

  private offerReplacing(): void {
    const { find, replace, replaceAll } = this.panel!;
    const canReplace = Boolean(find.value && this.items.length) && this.editor!.inEditMode();
    this.panel!.enable(canReplace, replace, replaceAll);
  }

  private requestReplace(isAll: boolean): void {
    this.track(isAll ? 'click_replace_all' : 'click_replace');
    this.editor!.execCommand('+replace', isAll);
  }

  private replace(isAll: boolean): boolean {
    const { panel, editor } = this;
    if (!panel || !editor!.inEditMode()) return false;
    // What is shown may be the hits of an earlier term or an earlier text, and only the first of them.
    const items = this.find(isAll ? { limit: Number.MAX_SAFE_INTEGER } : {})?.items ?? [];
    const index = this.index < items.length ? this.index : 0;
    const targets = (isAll ? items : items.slice(index, index + 1))
      .map(([box]) => box.rangeInfo!)
      .filter(isInOneLine)
      .filter(({ startNode, endNode }) =>
        [startNode, endNode].every(text => isWritable(text, editor!.field)),
      );
    if (!targets.length) {
      if (!isAll && items.length) this.index = (index + 1) % items.length;
      this.search();
      return false;
    }
    const replacement = panel.replacement.value.replace(/\s/g, '\u00a0');
    editor!.dispatchBeforeChange();
    replaceHits(targets, replacement);
    editor!.dispatchChange();
    if (index === items.length - 1) this.index = 0;
    // What was put in is no hit to stop at again, however often it holds the term.
    this.search(true, isAll ? undefined : placeOf(targets[0]) + replacement.length);
    return true;
  }

  // The panel

  private build(): SearchPanel {
    const panel = new SearchPanel();
    const { find, replace, replaceAll, matchCase } = panel;
    find.addEventListener('input', () => {
      this.cancelSearch?.();
      this.index = 0;
      this.offerReplacing();
      this.cancelSearch = this.editor!.life.setTimeout(() => this.search(), find.value ? pause : 0);
    });
    this.editor!.on(EventType.EDIT_MODE_CHANGED, () => this.offerReplacing());
    matchCase.addEventListener('change', () => {
      this.track(matchCase.checked ? 'match_case_on' : 'match_case_off');
      this.restart();
    });
    panel.next.addEventListener('click', () => this.step(1));
    panel.previous.addEventListener('click', () => this.step(-1));
    replace.addEventListener('click', () => this.requestReplace(false));
    replaceAll.addEventListener('click', () => this.requestReplace(true));
    // Who writes in the note beside the panel writes on there.
    panel.close.addEventListener('mousedown', event => event.preventDefault());
    panel.close.addEventListener('click', () => this.close());
    panel.tabs.addEventListener('click', ({ target }) => this.pickTab((target as HTMLElement).dataset.id));
    panel.element.addEventListener('keydown', event => this.handlePanelKey(event));
    return panel;
  }

  private pickTab(name?: string): void {
    if (name !== 'search' && name !== 'replace') return;
    if (name === 'replace' && !this.editor!.inEditMode()) return;
    this.track(`show_${name}`);
    this.panel!.showTab(name);
  }

  private handlePanelKey(event: KeyboardEvent): void {
    if (isInputMethodKey(event)) return;
    // On a button of the panel it is what that has replaced; a text box sees to its own steps.
    const step = event.defaultPrevented ? undefined : historyKey(event);
    if (step) {
      event.preventDefault();
      this.editor!.execCommand(step);
      return;
    }
    const isInFind = event.target === this.panel!.find;
    if (event.key === 'Escape') this.close();
    else if (isInFind && (event.key === 'Enter' || event.key === 'Tab')) this.search();
    // Where the panel shows no replacement, that would be an empty one.
    if (event.key !== 'Enter' || !event.shiftKey || !this.panel!.replaces) return;
    event.preventDefault();
    this.requestReplace(true);
  }
}
