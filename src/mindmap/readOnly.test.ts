/*
 * Checks from two sides that a read-only note keeps its data in both the map and the outline. The
 * first test calls the core's commands and methods directly and compares the whole data after each
 * call. The second sends events to the elements of the page and compares the content without its
 * fold state. Both open a core, move to node `b`, and only then lock the note and take the data to
 * compare with.
 */
import { expect, test, vi } from 'vitest';
import '../common/ui/tokens.css';
import { everyAct } from '../common/testing/everyAct';
import type { EditorCore } from './base/EditorDelegator';
import { noteLives } from './base/noteLives';
import { commandValues, openCore } from './base/testing/openCore';
import type { MindMapNode } from './base/tree/treeRecord';
import { MindMap } from './core/MindMap';
import { Outline } from './outline/Outline';

/** These are about the page, or about being read-only itself. */
const others = ['changereadonlystatus', 'switchmode', 'exportimage', 'receivepopupinfo'];

const writtenText = () =>
  document.querySelector('#node__textarea [contenteditable="true"], #outline__textarea');

// Each lock is a function, so `noteLives.current` is read only when the test calls it, after the
// core is open.
test.each([
  [
    'map',
    'a note that the host has made read-only',
    MindMap,
    () => noteLives.current.access.setByHost(false),
  ],
  ['map', 'a search', MindMap, () => noteLives.current.access.lock()],
  [
    'outline',
    'a note that the host has made read-only',
    Outline,
    () => noteLives.current.access.setByHost(false),
  ],
  ['outline', 'a search', Outline, () => noteLives.current.access.lock()],
] as [string, string, EditorCore, () => unknown][])(
  'no command changes the %s during %s',
  async (_, __, Core, lock) => {
    const core = await openCore(Core);
    core.execCommand('navigateto', 'b');
    lock();
    const before = JSON.stringify(core.getData());
    const updated = vi.fn();
    // Subscribed after the move and the lock, so only updates from the calls below count.
    core.subscribe('updated', updated);
    const calls: Record<string, () => unknown> = {
      ...Object.fromEntries(
        Object.keys(core.commands.execs)
          .filter(name => !others.includes(name))
          .map(name => [name, () => core.execCommand(name, commandValues[name])]),
      ),
      undo: () => core.undo(),
      redo: () => core.redo(),
      link: () => core.handleNodeLinkChange('b', { url: 'https://x.test/' }),
      unlink: () => core.unlink('a'),
      image: () => core.handleNodeImageChange('b', { hash: 'h' }),
      'delete image': () => core.handleNodeImageDelete('b'),
      delete: () => core.deleteNode(),
      'add a child': () => core.addCildNode?.(),
      'add a sibling': () => core.addSiblingNode?.(),
      enter: () => core.enterCallback?.(),
      edit: () => core.editNode?.(),
    };
    for (const [name, call] of Object.entries(calls)) {
      call();
      // Compared after each call, with its name as the message, so a failure tells which one
      // changed the data.
      expect(JSON.stringify(core.getData()), name).toBe(before);
    }
    expect(writtenText()).toBeNull();
    noteLives.end();
    // Looked at after `noteLives.end()`, so an update sent while ending fails the test as well.
    expect(updated).not.toHaveBeenCalled();
    core.cleanup();
  },
);

/** A reader may fold: that only hides. */
const contentOf = ({ isFolded, children, _children, display, ...own }: MindMapNode): unknown => [
  own,
  ...[...(children ?? []), ...(_children ?? [])].map(contentOf),
];

test.each([
  ['map', MindMap],
  ['outline', Outline],
] as unknown as [string, EditorCore][])(
  'no click, key, paste or drop on any part of the page changes a read-only %s',
  { timeout: 120_000 },
  async (_, Core) => {
    const core = await openCore(Core);
    core.execCommand('navigateto', 'b');
    noteLives.current.access.setByHost(false);
    // Folding may move nodes from `children` to `_children`: `contentOf` joins both lists, so
    // `[x]` and `[]` give the same as `[]` and `[x]`.
    const now = () => JSON.stringify(contentOf(core.getData() as MindMapNode));
    const before = now();
    const changing: string[] = [];
    const seen = new Set<Element>();
    // What a press opens is tried, too.
    for (let round = 0; round < 3; round++) {
      // The list is fixed when the round begins. An element that a press adds waits for the next
      // round, where `seen` skips those already tried.
      for (const element of document.body.querySelectorAll('*')) {
        if (seen.has(element) || element.closest('iframe')) continue;
        seen.add(element);
        for (const act of everyAct) {
          const event = act();
          // A click within a link could leave the page and end the test with it.
          if (event.type === 'click' && element.closest('a')) continue;
          element.dispatchEvent(event);
          if (now() !== before) changing.push(`${event.type} on ${element.outerHTML.slice(0, 100)}`);
          if (changing.length) break;
        }
        // Gives timers and rendering a turn before looking for an open text.
        await new Promise(resolve => setTimeout(resolve));
        if (writtenText()) changing.push(`a text opens by ${element.outerHTML.slice(0, 100)}`);
        if (changing.length) break;
      }
      await new Promise(resolve => setTimeout(resolve, 100));
    }
    // Catches a change that came only after the last event was compared.
    if (now() !== before) changing.push('later');
    expect(changing).toEqual([]);
    core.cleanup();
  },
);
