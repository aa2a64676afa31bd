/*
 * Makes the string of hidden elements part of the undo history. A load puts a step with the old
 * and the new string into its transaction; the plugin's state holds the latest such step, and its
 * view hands that step's `after` to the writer.
 */
import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { Step, StepResult } from 'prosemirror-transform';
import { vqmlWriter } from '../../base/vqml/vqmlWriter';

/** Other text has come into the note, and with it other things that it holds unseen: undo brings back both. */
export class HiddenElementsStep extends Step {
  constructor(
    readonly before: string,
    readonly after: string,
  ) {
    super();
  }

  /**
   * The document stays as it is and the step has no positions, so mapping returns the step itself.
   */
  apply = (doc: Node) => StepResult.ok(doc);
  invert = () => new HiddenElementsStep(this.after, this.before);
  map = () => this;
  toJSON = () => ({ stepType: 'hiddenElements', before: this.before, after: this.after });

  static fromJSON(_schema: unknown, { before, after }: { before: string; after: string }) {
    return new HiddenElementsStep(before, after);
  }
}

// The name must match `stepType` in `toJSON`, by which ProseMirror finds the class again.
Step.jsonID('hiddenElements', HiddenElementsStep);

export function hiddenElementsPlugin(): Plugin<HiddenElementsStep | undefined> {
  const plugin: Plugin<HiddenElementsStep | undefined> = new Plugin({
    state: {
      init: (): HiddenElementsStep | undefined => undefined,
      apply: ({ steps }, last) => steps.findLast(step => step instanceof HiddenElementsStep) ?? last,
    },
    view: () => ({
      update({ state }, before) {
        const last = plugin.getState(state);
        // Undo applies a new, inverted step, whose `after` is the earlier string. Comparing steps
        // by identity writes each one once.
        if (last && last !== plugin.getState(before)) vqmlWriter.setHiddenElementString(last.after);
      },
    }),
  });
  return plugin;
}
