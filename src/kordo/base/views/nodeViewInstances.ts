import type { NodeView } from 'prosemirror-view';

export interface NodeViewInstance<View = NodeView> {
  getPos: () => number | undefined;
  instance: View;
}

let instances: NodeViewInstance<object>[] = [];

/** The live views that other code has to reach by their position, such as those of code blocks. */
export const nodeViewInstances = {
  add(instance: object, getPos: () => number | undefined): void {
    this.remove(instance);
    instances.push({ getPos, instance });
  },
  remove(instance: object): void {
    instances = instances.filter(entry => entry.instance !== instance);
  },
  getInstances<View = NodeView>(pos: number): NodeViewInstance<View> | undefined {
    return instances.find(entry => entry.getPos() === pos) as NodeViewInstance<View> | undefined;
  },
};
