/*
 * Reports the document's size and scroll offsets to the host on scrolling, and gives the same
 * figures when queried. The three variables are shared by the whole module: `initialize` must have
 * set `mediator` before `report` can run.
 */
import { isRecord } from '../../../../common/data/isRecord';
import type { Mediator } from '../../../../common/host/mediator/Mediator';
import type { BackgroundModule } from '../BackgroundApp';

let mediator: Mediator;
let isWKWebview = false;
let isReporting = false;

function scrollInfo() {
  const { scrollWidth: width, scrollHeight: height, scrollLeft: x, scrollTop: y } = document.documentElement;
  return { width, height, x, y };
}

const report = () => void mediator.notify('editorScroll', scrollInfo());

/**
 * Outside WKWebview this does nothing, so a query still gets its figures but no listener is added.
 */
function start(): void {
  if (!isWKWebview || isReporting) return;
  isReporting = true;
  window.addEventListener('scroll', report, { passive: true });
}

function stop(): void {
  isReporting = false;
  window.removeEventListener('scroll', report);
}

/** Tells the host how far the note is scrolled, in the web view that doesn't say so itself. */
export const editorScroll: BackgroundModule = {
  initialize({ env }, owner) {
    mediator = owner;
    isWKWebview = env?.isWKWebview === true;
  },
  execCommand(value) {
    if (isRecord(value) && value.stopNotify === true) stop();
    else start();
    return true;
  },
  // Asking once also turns the reports on; they go on until a command with `stopNotify: true`.
  queryCommandValue() {
    start();
    return scrollInfo();
  },
};
