/*
 * Builds the floating search and replace panel and keeps it placed, but does no searching: inputs,
 * buttons and the status row are public fields for the owner to listen to and fill. Call show
 * before showTab, since showTab measures the element, and outside the document its height is 0.
 * hide empties the fields, takes the element out and gives the note its room back. Whether the
 * panel is shown and which tab is open are read from the DOM, with no flags beside it.
 */
import { createElement } from '../../base/dom/createElement';
import { loc } from '../../base/l10n/loc';
import { ReadingPlace } from '../../base/range/ReadingPlace';
import './search.css';

export type SearchTab = 'search' | 'replace';

/** On the body while the panel is shown. */
const searching = 'vq-searching';

const span = (className: string, key: string) => createElement('span', { class: className }, text(key));
const section = (className: string, ...content: Node[]) =>
  createElement('section', { class: className }, ...content);
/**
 * The helpers above use this before its line. That works because they run when a panel is built,
 * after the module has been evaluated; called while it loads, they would throw.
 */
const text = (key: string) => loc.t(key);
const row = (name: string, content: Node[]) =>
  createElement('div', { class: `vq-search-row ${name}` }, ...content);

/** Tab leads from the fields here, and not into the note. */
const afterFields = '10003';

/**
 * Buttons and check box share one tabindex, so Tab takes them in document order, after both inputs
 * and before Close at 10004.
 */
function button(className: string, key: string): HTMLButtonElement {
  const element = createElement(
    'button',
    { class: className, type: 'button', tabindex: afterFields },
    text(key),
  );
  element.disabled = true;
  return element;
}

const field = (name: string, index: string, placeholder: string) =>
  createElement('input', {
    class: `vq-search-input ${name}`,
    type: 'text',
    tabindex: index,
    placeholder: text(placeholder),
    'aria-label': text(placeholder),
  });

/**
 * A span takes no focus and isn't matched as a button, so startDrag has to name its class to keep
 * a press on it from dragging.
 */
const tab = (id: SearchTab, key: string) =>
  createElement('span', { class: 'vq-search-tab', 'data-id': id }, text(key));

/** On a phone the panel takes its room from the note. */
function keepReading(change: () => void): void {
  // Without a note in the page there is no place to keep, but the change still runs.
  const note = document.querySelector<HTMLElement>('vq-note');
  const place = note && new ReadingPlace(note);
  place?.note();
  change();
  place?.restore();
}

/** The panel's elements. It floats over the note, and can be dragged by all that isn't a control. */
export class SearchPanel {
  readonly searchTab = tab('search', 'Search');
  readonly replaceTab = tab('replace', 'Replace');
  readonly tabs = section('vq-title-section', this.searchTab, this.replaceTab);
  readonly close = createElement('button', {
    class: 'vq-search-close-btn',
    type: 'button',
    tabindex: '10004',
    'aria-label': text('Close'),
  });
  readonly find = field('vq-find-input', '10001', 'Find text in note');
  readonly status = row('vq-status-row', []);
  readonly replacement = field('vq-replace-input', '10002', 'Replace with');
  readonly matchCase = createElement('input', {
    class: 'vq-find-case-checkbox',
    type: 'checkbox',
    tabindex: afterFields,
  });
  readonly replaceAll = button('vq-replace-all-btn', 'Replace All');
  readonly replace = button('vq-replace-btn primary', 'Replace');
  readonly previous = button('vq-find-prev-btn', 'Previous');
  readonly next = button('vq-find-next-btn', 'Next');
  private readonly replaceRow = row('vq-replace-row', [span('vq-search-label', 'Replace'), this.replacement]);
  readonly element = document.createElement('vq-search');

  constructor() {
    const caseText = span('vq-find-match-case-text', 'Match case');
    const controls = createElement(
      'div',
      { class: 'vq-search-controls' },
      row('vq-title-row', [this.tabs, this.close]),
      row('vq-find-row', [span('vq-search-label', 'Search'), this.find, this.status]),
      this.replaceRow,
      row('vq-controls-row', [
        section(
          'vq-controls-checkbox',
          createElement('label', { class: 'vq-find-match-case' }, this.matchCase, caseText),
        ),
        section('vq-controls-btngroup', this.replaceAll, this.replace, this.previous, this.next),
      ]),
    );
    this.element.append(controls);
    // What takes no focus itself, like a button in Safari, leaves the keys that follow to the panel.
    this.element.tabIndex = -1;
    this.element.addEventListener('pointerdown', event => this.startDrag(event));
  }

  get isShown(): boolean {
    return this.element.isConnected;
  }

  /**
   * The row's inline style is the state. Until showTab has run it is empty, which reads as true.
   * hide clears the style of the outer element alone, so the tab outlasts it.
   */
  get replaces(): boolean {
    return this.replaceRow.style.display !== 'none';
  }

  /**
   * Appending an element that is already there would move it, and a focused field in it would lose
   * the focus.
   */
  show(): void {
    if (!this.isShown) document.body.append(this.element);
  }

  /** Scrolls a hit that lies under the panel to below it. */
  uncover(hit: Element | null): void {
    if (!hit) return;
    const [box, own] = [hit.getBoundingClientRect(), this.element.getBoundingClientRect()];
    const isAtTop = own.top < window.innerHeight / 4;
    // With the panel's bottom at 120 and a hit 20 high at 100, this scrolls by 100 - 120 - 20 =
    // -40: the hit lands at 140, its own height below the panel. A panel dragged below the top
    // quarter of the window scrolls nothing.
    if (isAtTop && box.top < own.bottom && box.right > own.left && box.left < own.right)
      window.scrollBy(0, box.top - own.bottom - box.height);
  }

  showTab(name: SearchTab): void {
    const replaces = name === 'replace';
    this.searchTab.classList.toggle('vq-search-tab--active', !replaces);
    this.replaceTab.classList.toggle('vq-search-tab--active', replaces);
    this.replaceRow.style.display = replaces ? 'flex' : 'none';
    for (const each of [this.replace, this.replaceAll]) each.style.display = replaces ? 'block' : 'none';
    keepReading(() => {
      document.body.classList.add(searching);
      // Measured after the replace row is shown or hidden, or the height would be that of the
      // other tab.
      document.body.style.setProperty('--search-height', `${this.element.offsetHeight}px`);
    });
  }

  enable(isEnabled: boolean, ...buttons: HTMLButtonElement[]): void {
    for (const each of buttons) {
      // The panel keeps the keyboard, but in no field: undo takes back what was replaced.
      if (!isEnabled && each === document.activeElement) this.close.focus();
      each.disabled = !isEnabled;
    }
  }

  /** Leaves the page as if it had never been used, but for its tab and the check box. */
  hide(): void {
    this.find.value = '';
    this.replacement.value = '';
    this.status.textContent = '';
    // Drops the left, top and right of a drag, so the panel opens in its usual place again.
    this.element.removeAttribute('style');
    this.element.remove();
    this.giveBackRoom();
  }

  giveBackRoom(): void {
    keepReading(() => {
      document.body.classList.remove(searching);
      document.body.style.removeProperty('--search-height');
    });
  }

  private startDrag(event: PointerEvent): void {
    if ((event.target as Element).closest('input, button, label, .vq-search-tab')) return;
    const { element } = this;
    const { left, top } = element.getBoundingClientRect();
    const room = (document.querySelector('vq-note') ?? document.body).getBoundingClientRect();
    // A panel wider than the room makes the upper bound negative; the outer max then holds it at
    // 0. With a bound of 100, 150 becomes 100 and -20 becomes 0.
    const within = (value: number, most: number) => `${Math.max(0, Math.min(value, most))}px`;
    // One abort takes off the move listener and both end listeners, so none pile up from drag to
    // drag.
    const dragging = new AbortController();
    const { signal } = dragging;
    // Moves keep coming to the panel when the pointer runs ahead of it.
    element.setPointerCapture(event.pointerId);
    element.addEventListener(
      'pointermove',
      ({ clientX, clientY }) => {
        // Counted from where the drag began, not from the last move: a pointer that overshot the
        // edge and returns finds the panel under the same spot.
        element.style.left = within(left + clientX - event.clientX, room.width - element.offsetWidth);
        element.style.top = within(
          top + clientY - event.clientY,
          Math.min(room.height, window.innerHeight) - element.offsetHeight,
        );
        element.style.right = 'auto';
      },
      { signal },
    );
    for (const end of ['pointerup', 'pointercancel'])
      element.addEventListener(end, () => dragging.abort(), { signal });
  }
}
