/** Whatever a command has begun on the page is gone when it has ended, in whichever way. */
import { expect, test } from 'vitest';
import '../common/ui/tokens.css';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../common/testing/watchPage';
import type { EditorCore, EditorDelegator } from './base/EditorDelegator';
import { noteLives } from './base/noteLives';
import { commandValues, openCore } from './base/testing/openCore';
import { MindMap } from './core/MindMap';
import { Outline } from './outline/Outline';

const held = watchPage();

const endings: Record<string, (core: EditorDelegator, Core: EditorCore) => unknown> = {
  'the next note': (core, Core) => {
    noteLives.end();
    core.cleanup();
    return openCore(Core);
  },
  'Escape and a press': core => {
    leaveByKeyAndPress(document.getElementById('tree__container')!);
    return core;
  },
};

test.each(
  Object.entries({ map: MindMap, outline: Outline } as unknown as Record<string, EditorCore>).flatMap(
    ([name, Core]) => Object.entries(endings).map(([ending, end]) => [name, ending, Core, end] as const),
  ),
)(
  'no command of the %s leaves a listener or a timer behind: %s',
  { timeout: 300_000 },
  async (_, __, Core, end) => {
    let core = await openCore(Core);
    const left: string[] = [];
    for (const name of Object.keys(core.commands.execs)) {
      const found = await leftBehind(held, async () => {
        core.execCommand('navigateto', 'b');
        core.execCommand(name, commandValues[name]);
        core = (await end(core, Core)) as EditorDelegator;
      });
      if (found.length) left.push(`${name}: ${found.join('; ')}`);
    }
    expect(left).toEqual([]);
    core.cleanup();
  },
);
