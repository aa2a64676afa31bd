import { loc } from '../../base/l10n/loc';
import './search.css';

export type SearchTab = 'search' | 'replace';

type Attributes = Record<string, string>;

function create<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className: string,
  content: string | Node[] = [],
  attributes: Attributes = {},
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name);
  element.className = className;
  element.append(...[content].flat());
  for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value);
  return element;
}

const text = (key: string) => loc.t(key);
const row = (name: string, content: Node[]) => create('div', `vq-search-row ${name}`, content);

function button(className: string, key: string): HTMLButtonElement {
  const element = create('button', className, text(key), { type: 'button' });
  element.disabled = true;
  return element;
}

const field = (name: string, index: string, placeholder: string) =>
  create('input', `vq-search-input ${name}`, [], {
    type: 'text',
    tabindex: index,
    placeholder: text(placeholder),
    'aria-label': text(placeholder),
  });

const tab = (id: SearchTab, key: string) => create('span', 'vq-search-tab', text(key), { 'data-id': id });

/** The panel's elements. It floats over the note, and can be dragged by all that isn't a control. */
export class SearchPanel {
  readonly searchTab = tab('search', 'Search');
  readonly replaceTab = tab('replace', 'Replace');
  readonly tabs = create('section', 'vq-title-section', [this.searchTab, this.replaceTab]);
  readonly close = create('button', 'vq-search-close-btn', [], {
    type: 'button',
    'aria-label': text('Close'),
  });
  readonly find = field('vq-find-input', '10001', 'Find text in note');
  readonly status = row('vq-status-row', []);
  readonly replacement = field('vq-replace-input', '10002', 'Replace with');
  readonly matchCase = create('input', 'vq-find-case-checkbox', [], { type: 'checkbox' });
  readonly replaceAll = button('vq-replace-all-btn', 'Replace All');
  readonly replace = button('vq-replace-btn primary', 'Replace');
  readonly previous = button('vq-find-prev-btn', 'Previous');
  readonly next = button('vq-find-next-btn', 'Next');
  private readonly replaceRow = row('vq-replace-row', [
    create('span', 'vq-search-label', text('Replace')),
    this.replacement,
  ]);
  readonly element = document.createElement('vq-search');

  constructor() {
    const caseLabel = create('label', 'vq-find-match-case', [
      this.matchCase,
      create('span', 'vq-find-match-case-text', text('Match case')),
    ]);
    const controls = create('div', 'vq-search-controls', [
      row('vq-title-row', [this.tabs, this.close]),
      row('vq-find-row', [create('span', 'vq-search-label', text('Search')), this.find, this.status]),
      this.replaceRow,
      row('vq-controls-row', [
        create('section', 'vq-controls-checkbox', [caseLabel]),
        create('section', 'vq-controls-btngroup', [this.replaceAll, this.replace, this.previous, this.next]),
      ]),
    ]);
    this.element.append(controls);
    this.element.addEventListener('pointerdown', event => this.startDrag(event));
  }

  get isShown(): boolean {
    return this.element.isConnected;
  }

  showTab(name: SearchTab): void {
    const replaces = name === 'replace';
    this.searchTab.classList.toggle('vq-search-tab--active', !replaces);
    this.replaceTab.classList.toggle('vq-search-tab--active', replaces);
    this.replaceRow.style.display = replaces ? 'flex' : 'none';
    for (const each of [this.replace, this.replaceAll]) each.style.display = replaces ? 'block' : 'none';
  }

  enable(isEnabled: boolean, ...buttons: HTMLButtonElement[]): void {
    for (const each of buttons) each.disabled = !isEnabled;
  }

  /** Leaves the page as if it had never been used, but for its tab and the check box. */
  hide(): void {
    this.find.value = '';
    this.replacement.value = '';
    this.status.textContent = '';
    this.element.removeAttribute('style');
    this.element.remove();
  }

  private startDrag(event: PointerEvent): void {
    if ((event.target as Element).closest('input, button, label, .vq-search-tab')) return;
    const { element } = this;
    const { left, top } = element.getBoundingClientRect();
    const room = (document.querySelector('vq-note') ?? document.body).getBoundingClientRect();
    const within = (value: number, most: number) => `${Math.max(0, Math.min(value, most))}px`;
    const dragging = new AbortController();
    const { signal } = dragging;
    element.setPointerCapture(event.pointerId);
    element.addEventListener(
      'pointermove',
      ({ clientX, clientY }) => {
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
