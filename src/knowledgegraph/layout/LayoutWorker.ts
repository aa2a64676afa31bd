import type { GraphEdge, GraphNode } from '../base/graphTypes';
import type { LayoutAnswer, LayoutOrder } from './layoutThread';
// A page opened from a local file can't load a worker's script: it comes inside the page's own.
import LayoutThread from './layoutThread?worker&inline';

export interface LayoutTask {
  nodes: GraphNode[];
  edges: GraphEdge[];
  width: number;
  height: number;
}

export interface LayoutHandlers {
  tick(progress: number): void;
  complete(nodes: GraphNode[], edges: GraphEdge[]): void;
  /** There will be no layout. */
  fail(error: unknown): void;
}

/** One thread that lays out one graph at a time, for whichever renderer asked last. */
export class LayoutWorker {
  private worker?: Worker;
  private run = 0;
  private handlers: LayoutHandlers | null = null;

  constructor() {
    try {
      this.worker = this.startThread();
    } catch {
      // The first layout tries again, and its view shows the failure.
    }
  }

  start(task: LayoutTask, handlers: LayoutHandlers): void {
    this.run += 1;
    this.handlers = handlers;
    this.post({ type: 'start', run: this.run, ...task });
  }

  /** Nothing more comes from the current layout. */
  stop(): void {
    this.handlers = null;
    if (this.worker) this.post({ type: 'stop' });
  }

  private post(order: LayoutOrder): void {
    this.worker ??= this.startThread();
    this.worker.postMessage(order);
  }

  private startThread(): Worker {
    const worker = new LayoutThread();
    worker.onmessage = ({ data }: MessageEvent<LayoutAnswer>) => {
      // An answer can be on its way while its layout is stopped: it belongs to nobody then.
      if (data.run !== this.run || !this.handlers) return;
      if (data.type === 'tick') this.handlers.tick(data.progress);
      else this.handlers.complete(data.nodes, data.edges);
    };
    worker.onerror = event => {
      event.preventDefault();
      worker.terminate();
      // The next layout gets a new thread.
      this.worker = undefined;
      this.handlers?.fail(new Error(`The layout failed: ${event.message}`));
    };
    return worker;
  }
}

let layoutWorker: LayoutWorker | undefined;

/** The page's layout thread, which all its drawings share. It takes a moment to start. */
export function prepareLayout(): LayoutWorker {
  layoutWorker ??= new LayoutWorker();
  return layoutWorker;
}
