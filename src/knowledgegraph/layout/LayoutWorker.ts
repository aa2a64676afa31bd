import type { GraphEdge, GraphNode } from '../data/graphTypes';
import { layoutTools } from './layoutTools';
import { type LayoutAnswer, type LayoutOrder, runLayoutThread } from './runLayoutThread';

export interface LayoutTask {
  nodes: GraphNode[];
  edges: GraphEdge[];
  width: number;
  height: number;
}

export interface LayoutHandlers {
  tick(progress: number): void;
  complete(nodes: GraphNode[], edges: GraphEdge[]): void;
}

/**
 * The thread's program as text. A page opened from a local file can't load a worker's script, so
 * the worker is made from the very functions that the page's own script holds.
 */
function program(): string {
  const tools = Object.entries(layoutTools).map(([name, tool]) => `${name}:${tool}`);
  return `(${runLayoutThread})({${tools}})`;
}

/** One thread that lays out one graph at a time, for whichever renderer asked last. */
export class LayoutWorker {
  private readonly worker: Worker;
  private run = 0;
  private handlers: LayoutHandlers | null = null;

  constructor() {
    const address = URL.createObjectURL(new Blob([program()], { type: 'text/javascript' }));
    this.worker = new Worker(address);
    this.worker.onmessage = ({ data }: MessageEvent<LayoutAnswer>) => {
      // An answer can be on its way while its layout is stopped: it belongs to nobody then.
      if (data.run !== this.run || !this.handlers) return;
      if (data.type === 'tick') this.handlers.tick(data.progress);
      else this.handlers.complete(data.nodes, data.edges);
    };
  }

  start(task: LayoutTask, handlers: LayoutHandlers): void {
    this.run += 1;
    this.handlers = handlers;
    this.post({ type: 'start', run: this.run, ...task });
  }

  /** Nothing more comes from the current layout. */
  stop(): void {
    this.handlers = null;
    this.post({ type: 'stop' });
  }

  private post(order: LayoutOrder): void {
    this.worker.postMessage(order);
  }
}

let layoutWorker: LayoutWorker | undefined;

/** The page's layout thread, which all its drawings share. It takes a moment to start. */
export function prepareLayout(): LayoutWorker {
  layoutWorker ??= new LayoutWorker();
  return layoutWorker;
}
