import { debounce } from '../../../common/timing/debounce';
import { boxKinds } from '../../base/blocks/boxKinds';
import { HostNotifier } from '../../base/host/hostNotifier';
import { updateCurrentPosStyles } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { StyleState } from '../../base/store/slices/toolbar/styleState';

/** `*` stands for the types of boxes. */
function words(text: string): () => readonly string[] {
  let all: readonly string[] | undefined;
  return () => {
    all ??= text
      .trim()
      .split(/\s+/)
      .flatMap(word => (word === '*' ? boxKinds().map(({ type }) => type) : [word]));
    return all;
  };
}

const stateKeys = words(`
  bookfragment userexperience bold italic underline highlight code strikethrough insertorderedlist
  insertunorderedlist inserttodolist inserttodo superscript subscript justifyleft justifyright justifycenter
  justifyfull lineheight codeblock * mergecells onlinevideo baidumap`);

const valueKeys = words(
  'annotate heading fontname fontsize forecolor insertunorderedlist highlight lineheight',
);

const enabledKeys = words(`
  annotate heading insertorderedlist insertunorderedlist inserttodolist inserttodo inserttable
  insertsmarttable mergecells migratetable inserthorizontalrule codeblock * code undo redo
  task createlink crypt date indent outdent justifyleft justifyright justifycenter justifyfull resources
  onlinevideo comment ai`);

interface Queries {
  queryCommandState(name: string): boolean;
  queryCommandValue(name: string): unknown;
  queryCommandEnabled(name: string): boolean;
}

const answers = <Answer>(keys: readonly string[], ask: (name: string) => Answer) =>
  Object.fromEntries(keys.map(key => [key, ask(key)]));

const differs = (next: Record<string, unknown>, last: Record<string, unknown>) =>
  Object.keys(next).some(key => next[key] !== last[key]);

export const emptyStyleState = (): StyleState => ({ state: {}, value: {}, enabled: {} });

/** Tells the host, which draws the toolbar, what is at the caret and what can be done there. */
export class StyleStateReporter {
  /** What was sent last. */
  last = emptyStyleState();

  readonly computeSoon = debounce(() => this.compute(), 50, { leading: true });

  constructor(private readonly editor: Queries) {}

  /** The next computation sends, whatever it finds. */
  reset(): void {
    this.last = emptyStyleState();
  }

  /** What is at the caret now. */
  read(): StyleState & { module: string } {
    const { editor } = this;
    return {
      state: answers(stateKeys(), name => editor.queryCommandState(name)),
      value: answers(valueKeys(), name => editor.queryCommandValue(name) as StyleState['value'][string]),
      enabled: answers(enabledKeys(), name => editor.queryCommandEnabled(name)),
      module: 'content',
    };
  }

  compute(): void {
    const next = this.read();
    const { last } = this;
    const changed = (['state', 'value', 'enabled'] as const).some(part => differs(next[part], last[part]));
    if (!changed) return;
    this.last = next;
    HostNotifier.send('styleChanged', next);
    dispatchToStore(updateCurrentPosStyles(next));
  }
}
