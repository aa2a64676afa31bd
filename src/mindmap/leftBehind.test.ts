/** Whatever a command has begun on the page is gone when it has ended, in whichever way. */
import { expect, test } from 'vitest';
import '../common/ui/tokens.css';
import { everyAct } from '../common/testing/everyAct';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../common/testing/watchPage';
import type { EditorCore, EditorDelegator } from './base/EditorDelegator';
import { noteLives } from './base/noteLives';
import { commandValues, openCore } from './base/testing/openCore';
import { MindMap } from './core/MindMap';
import { Outline } from './outline/Outline';

const held = watchPage();

/**
 * Each ending answers with the core that the next command runs on: a newly opened one after 'the
 * next note', the same one after Escape and a press.
 */
const endings: Record<string, (core: EditorDelegator, Core: EditorCore, platform: string) => unknown> = {
  'the next note': (core, Core, platform) => {
    // The note ends before the cleanup: changes of the outline that still wait are written at its
    // end, and the cleanup empties the tree they belong to.
    noteLives.end();
    core.cleanup();
    return openCore(Core, undefined, platform);
  },
  'Escape and a press': core => {
    leaveByKeyAndPress(document.getElementById('tree__container')!);
    return core;
  },
};

const cores = Object.entries({ map: MindMap, outline: Outline } as unknown as Record<string, EditorCore>);
const pages = cores.flatMap(([name, Core]) =>
  ['mac', 'android'].map(platform => [name, platform, Core] as const),
);

// Two cores on two platforms give four pages, and with two endings eight cases.
test.each(
  pages.flatMap(([name, platform, Core]) =>
    Object.entries(endings).map(([ending, end]) => [name, platform, ending, Core, end] as const),
  ),
)(
  'no command of the %s leaves a listener or a timer behind on %s: %s',
  { timeout: 300_000 },
  async (_, platform, __, Core, end) => {
    let core = await openCore(Core, undefined, platform);
    const left: string[] = [];
    for (const name of Object.keys(core.commands.execs)) {
      const found = await leftBehind(held, async () => {
        core.execCommand('navigateto', 'b');
        core.execCommand(name, commandValues[name]);
        core = (await end(core, Core, platform)) as EditorDelegator;
      });
      // Gathered instead of failing at once, so that one run names each command that left
      // something.
      if (found.length) left.push(`${name}: ${found.join('; ')}`);
    }
    expect(left).toEqual([]);
    core.cleanup();
  },
);

test.each(pages)(
  'no click, key, paste or drop on any part of the %s leaves a listener or a timer behind on %s',
  { timeout: 300_000 },
  async (_, platform, Core) => {
    const left = await leftBehind(held, async () => {
      const core = await openCore(Core, undefined, platform);
      for (const element of [...document.body.querySelectorAll('*')]) {
        for (const act of everyAct) {
          const event = act();
          // A click on a link or in a frame could lead away from the page under test, so it is
          // left out there.
          if (event.type !== 'click' || !element.closest('a, iframe')) element.dispatchEvent(event);
        }
        // Handlers that put work off by a zero timeout get their turn before the key and the press
        // end it.
        await new Promise(resolve => setTimeout(resolve));
        leaveByKeyAndPress(document.getElementById('tree__container')!);
      }
      noteLives.end();
      core.cleanup();
    });
    expect(left).toEqual([]);
  },
);
