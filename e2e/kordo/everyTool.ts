/** What runs in the page for `everyTool.test.ts`: thousands of tries, without a word to the test between them. */

/** What one thing that was done, and a letter after that, have made of the note. */
export interface Outcome {
  /**
   * The command's name, or the names of the controls that were pressed, joined by arrows.
   */
  act: string;
  /** The letter stands in the note or in a field; what is open may have the keys until it is closed. */
  isWritten: boolean;
  /** Letters that were selected, that are gone by what was done, and by the letter. */
  selected: string;
  taken: string;
  replaced: string;
  /**
   * Repeated undo has brought back the same document, or at least the same markup apart from what
   * `markup` leaves out.
   */
  isBack: boolean;
}

export interface Tries {
  vqml: string;
  /** The ends of the selection, counted in letters of the note, or in cells. */
  ends: [from: number, to: number];
  areCells?: boolean;
  commands?: [name: string, value?: unknown][];
  /** In place of commands, whatever can be pressed there. */
  press?: 'toolbar' | 'menu';
}

/**
 * Playwright sends this function to the page as text, so all that it uses at run time has to be
 * declared inside; only types may come from outside.
 */
export function installTries(): void {
  const { VQ } = window as any;
  // Picks the letters that the test's notes are made of, so the typed `Q` and English labels don't
  // count.
  const letters = (text: string): string[] => text.match(/[\u4e00-\u5fff]/g) ?? [];
  const view = () => VQ.getEditor().view;
  const turn = () => new Promise(resolve => setTimeout(resolve));
  const isShown = (element: Element) => element.checkVisibility({ visibilityProperty: true });
  const shown = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].filter(isShown);
  const isOpen = () => shown('[role=menu], [role=listbox], [role=dialog], search').length > 0;

  /** Once nothing in the page has changed for a moment, and what it fetched is there. */
  const settled = () =>
    new Promise<void>(resolve => {
      const fetched = new Set<Node>();
      let timer = 0;
      const wait = () => {
        // A change stops the countdown in any case, but while a script is still loading no new one
        // starts.
        clearTimeout(timer);
        if (!fetched.size) timer = window.setTimeout(end, 5);
      };
      const end = () => {
        changes.disconnect();
        clearTimeout(latest);
        clearTimeout(timer);
        resolve();
      };
      const changes = new MutationObserver(records => {
        for (const node of records.flatMap(({ addedNodes }) => [...addedNodes])) {
          // Inline scripts fire no `load` and would keep `fetched` filled until the time limit.
          if (!(node instanceof HTMLScriptElement && node.src)) continue;
          fetched.add(node);
          // `delete` gives true once per node, and then the countdown starts anew, so changes made
          // by the script are waited for as well.
          const done = () => fetched.delete(node) && wait();
          for (const type of ['load', 'error']) node.addEventListener(type, done);
        }
        wait();
      });
      // Something can turn for ever.
      const latest = setTimeout(end, 1000);
      changes.observe(document, { childList: true, subtree: true });
      // Starts the countdown at once, so a page in which nothing happens is settled after about 5
      // milliseconds.
      wait();
    });

  // Key events made by script don't type anything, so the letter is inserted by hand, as long as
  // neither `keydown` nor `keypress` was prevented and the focus is in a field.
  function key(name: string): void {
    const target = document.activeElement ?? document.body;
    // `Q` gives 81; longer names get 27, the code of Escape, which is the one such key used here.
    const code = name.length === 1 ? name.charCodeAt(0) : 27;
    const fire = (type: string) => {
      const event = new KeyboardEvent(type, { key: name, bubbles: true, cancelable: true });
      // The event is built from `key` alone, which leaves these old codes at 0; properties of its
      // own hide the read-only ones.
      for (const field of ['keyCode', 'which', ...(type === 'keypress' ? ['charCode'] : [])])
        Object.defineProperty(event, field, { value: code });
      return target.dispatchEvent(event);
    };
    const isFree = fire('keydown');
    const isField = (target as HTMLElement).isContentEditable || target.matches('input, textarea');
    if (name.length === 1 && isFree && fire('keypress') && isField)
      document.execCommand('insertText', false, name);
  }

  function press(element: HTMLElement, button = 0): void {
    const { left, top, width, height } = element.getBoundingClientRect();
    const at = { clientX: left + width / 2, clientY: top + height / 2, detail: 1, button };
    const fire = (type: string) => {
      const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent;
      // An earlier event of the same press may have removed the element; the rest then go to the
      // body.
      const target = element.isConnected ? element : document.body;
      return target.dispatchEvent(new Kind(type, { bubbles: true, cancelable: true, ...at }));
    };
    for (const type of ['pointerover', 'mouseover', 'mousemove', 'pointerdown']) fire(type);
    // Events made by script don't move the focus, so this does what the browser would: unless
    // `mousedown` was prevented, the nearest element around that can take the focus gets it, or
    // the focus is lost.
    if (fire('mousedown')) {
      let taker: HTMLElement | null = element;
      while (taker && taker.tabIndex < 0) taker = taker.parentElement;
      if (taker) taker.focus({ preventScroll: true });
      else (document.activeElement as HTMLElement | null)?.blur();
    }
    for (const type of ['pointerup', 'mouseup', button ? 'contextmenu' : 'click']) fire(type);
  }

  /** Of many colours or sizes in a row one stands for all. */
  function controls(): Map<string, HTMLElement> {
    const found = new Map<string, HTMLElement>();
    const places = ['#topmenu-container', '[role=menu]', '[role=dialog]'];
    for (const element of shown(places.map(place => `${place} :is(button, [data-cmd])`).join())) {
      if (element.matches(':disabled, [aria-disabled=true]')) continue;
      const { cmd, value, submenu } = element.dataset;
      const isPlain = !element.querySelector('svg') && !element.closest('[role=menu]');
      // Has no icon, is outside menus and has at least seven siblings. Such controls are named by
      // their class, so ten in a row that share one leave a single entry, the last.
      const isOneOfMany = isPlain && element.parentElement!.childElementCount > 7;
      const name = [cmd ?? submenu, value, element.ariaLabel ?? element.textContent];
      found.set(isOneOfMany ? element.className : name.filter(Boolean).join(' '), element);
    }
    return found;
  }

  const written = () => {
    const { dom, state } = view();
    // Text in the editor's own element is left out, as the document's text already has it; an
    // input inside it still counts by its value.
    const texts = shown('input, textarea, [contenteditable=true]').map(field =>
      'value' in field ? field.value : dom.contains(field) ? '' : field.textContent,
    );
    return `${state.doc.textBetween(0, state.doc.content.size, '\n')} ${texts.join(' ')}`;
  };
  /** Without what belongs to a table's own upkeep: widths, and when a cell was made. */
  const markup = () =>
    JSON.parse(VQ.queryCommandValue('content')).value.replace(
      /[\da-f]{8}-[\da-f-]{27}|(?<=<(?:table|td)\b)[^>]*|<colgroup.*?<\/colgroup>/g,
      '',
    );

  async function tryEach({ vqml, ends, areCells, commands, press: pressed }: Tries): Promise<Outcome[]> {
    VQ.setup({ guid: 'n1', title: 'T', vqml, editable: true });
    while (!VQ.getStoreState().client.contentLoaded) await turn();
    await settled();
    const stored = markup();
    const { doc, selection, schema } = view().state;
    // The parent of the current selection's class. Its `fromJSON` picks the kind by `type`, so it
    // can make text and cell selections alike.
    const Any = Object.getPrototypeOf(selection.constructor);
    const places: number[] = [];
    doc.descendants((node: any, pos: number) => {
      // Lists one position per letter, or one per cell. Two paragraphs of six letters give 1 to 6
      // and 9 to 14, as the borders of a paragraph take positions too, so end 8 means position 11.
      if (areCells ? node.type.name === 'td' : node.isText)
        for (let i = 0; i < (areCells ? 1 : node.nodeSize); i++) places.push(pos + i);
    });
    const type = areCells ? 'cell' : 'text';
    const json = { type, anchor: places[ends[0]], head: places[ends[1]] };
    const all = letters(written());
    const outcomes: Outcome[] = [];
    let isClean = true;

    async function start(): Promise<string> {
      // A try that left something open gets the note handed over anew; otherwise swapping the
      // state is enough.
      if (!isClean) {
        VQ.setup({ guid: 'n1', title: 'T', vqml, editable: true });
        while (!VQ.getStoreState().client.contentLoaded) await turn();
      }
      const { state } = view();
      const again = schema.nodeFromJSON(doc.toJSON());
      const { plugins } = state;
      // A new state with the same plugins starts their own states afresh, so undo can't go back
      // beyond this try.
      view().updateState(
        state.constructor.create({ doc: again, plugins, selection: Any.fromJSON(again, json) }),
      );
      view().focus();
      // An editor of code is drawn first.
      if (pressed || document.activeElement !== view().dom) await settled();
      const { ranges } = view().state.selection;
      // Taken range by range, since a selection of cells has one range for each.
      return ranges.map(({ $from, $to }: any) => again.textBetween($from.pos, $to.pos, '\n')).join('');
    }
    async function judge(act: string, selected: string): Promise<void> {
      const before = written();
      key('Q');
      await turn();
      isClean = !isOpen();
      // At most four times, so something that won't close can't hang the run. `isClean` was noted
      // before, so the next `start` knows that something was open.
      for (let i = 0; i < 4 && isOpen(); i++) {
        key('Escape');
        await settled();
      }
      // It may have gone with what is closed now.
      if (!written().includes('Q')) {
        key('Q');
        await turn();
      }
      const now = written();
      // What is missing before the letter was taken by the act; what goes missing after it was
      // replaced by the letter. If three letters are made bold and `Q` overwrites them, `taken` is
      // empty and `replaced` has the three.
      const taken = all.filter(letter => !before.includes(letter)).join('');
      const replaced = all.filter(letter => !now.includes(letter) && !taken.includes(letter)).join('');
      // Undoes until the document stays the same object, which means that nothing was left to
      // undo. `last` starts undefined, so this runs at least once.
      for (let last: unknown; last !== view().state.doc; ) {
        last = view().state.doc;
        VQ.execCommand('undo');
      }
      const isBack = view().state.doc.eq(doc) || markup() === stored;
      outcomes.push({ act, isWritten: now.includes('Q'), selected, taken, replaced, isBack });
    }

    for (const [name, value] of commands ?? []) {
      const selected = await start();
      VQ.execCommand(name, value);
      await settled();
      await judge(name, selected);
    }
    const known = new Set<string>();
    async function pressEach(path: string[]): Promise<void> {
      // A press changes the page, so the whole way to a control is gone again from a fresh start
      // for each one.
      const open = async () => {
        const selected = await start();
        const { node } = view().domAtPos(view().state.selection.from);
        // `press` needs an element with a box, while `domAtPos` may give a text node.
        if (pressed === 'menu') press(node.nodeType === Node.TEXT_NODE ? node.parentElement : node, 2);
        await settled();
        for (const name of path) {
          // Looked up by name at each step, since the elements found last time may have been
          // replaced.
          const control = controls().get(name);
          if (control) press(control);
          await settled();
        }
        return selected;
      };
      await open();
      const names = [...controls().keys()].filter(name => !known.has(name));
      // All are marked before the first is pressed, so a deeper round leaves these siblings alone.
      for (const name of names) known.add(name);
      for (const name of names) {
        const selected = await open();
        const control = controls().get(name);
        if (!control) continue;
        press(control);
        await settled();
        // Must be read before `judge`, which closes what the press has opened.
        const opensMore = [...controls().keys()].some(other => !known.has(other));
        await judge([...path, name].join(' → '), selected);
        // From an empty path this goes down to chains of three presses.
        if (opensMore && path.length < 2) await pressEach([...path, name]);
      }
    }
    if (pressed) await pressEach([]);
    return outcomes;
  }
  Object.assign(window, { tryEach });
}
