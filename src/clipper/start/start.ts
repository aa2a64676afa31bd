/*
 * Polls until the page can be analysed, then runs the analysis and reports to the host through the
 * bridge. Each stage publishes its results as it goes: the start time and the page info before the
 * search for the article, the time it took after it. An error caught on the way is logged and
 * reported as a failed clip.
 */
import { clipperWindow, publish } from '../page/clipperWindow';
import { addressOf, appendChild, bodyOf, createElement, readyStateOf } from '../page/dom';
import type { PageInfo } from '../pageInfo/PageInfo';

const checkEvery = 100;
const mostChecks = 100;

function addTestTags(): void {
  const body = bodyOf(document);
  const test = createElement(document, 'div');
  test.id = 'cssRulesCheckDiv';
  const style = createElement(document, 'style');
  style.textContent = 'div#cssRulesCheckDiv {display:none}';
  // The style goes right behind the div it hides; the tests' cleanup finds it by that position.
  appendChild(body, test);
  appendChild(body, style);
}

function failed(error: unknown): void {
  if (error && typeof error === 'object') {
    // An Error's own message and stack aren't enumerable, so this loop shows only added fields;
    // the line after it logs the error itself.
    for (const name in error) console.log(`${name}: ${(error as Record<string, unknown>)[name]}`);
  }
  console.log(error);
  clipperWindow.PageClipInterface!.clipFailed();
}

/** Chooses the article and tells the host, which then runs the clip. */
export function clipperStart(): void {
  console.log('clipperStart()');
  try {
    addTestTags();
    console.log('startInternal - after adding test tags to body');
    const started = Date.now();
    publish('startArticleTime', started);
    const pageInfo = new (clipperWindow.PageInfo as new () => PageInfo)();
    publish('corvantaPageInfo', pageInfo);
    console.log(`after initializing PageInfo=${pageInfo}`);
    const queryLib = clipperWindow.queryLibLuzenta;
    if (!queryLib) {
      console.log('queryLibLuzenta is missing');
      // Thrown so that a missing library takes the same way to the host as any other failure,
      // through the catch below.
      throw new Error('queryLibLuzenta is missing');
    }
    publish('queryLibForLuzentaComponent', queryLib);
    pageInfo.getDefaultArticle(() => {
      const elapsed = Date.now() - started;
      publish('articleDetectionTime', elapsed);
      console.log(`done finding article ${elapsed}ms ${'='.repeat(20)}`);
      clipperWindow.Browser!.articleReady!(addressOf(document));
    });
  } catch (error) {
    failed(error);
  }
}

/** Waits for the page and the query library, though not for ever. */
export function clipperInit(): void {
  const { Browser, SAFARI } = clipperWindow;
  console.log('clipperInit()');
  console.log(`clipperInit() - Browser exists?${Browser !== undefined}`);
  console.log(`clipperInit() - SAFARI exists?${SAFARI !== undefined}`);
  console.log(
    `clipperInit() - handleResourceResponse exists?${typeof Browser?.handleResourceResponse === 'function'}`,
  );
  console.log(`clipperInit() - sendToExtension exists?${typeof Browser?.sendToExtension === 'function'}`);

  let checks = 0;
  const timer = setInterval(() => {
    const ready = clipperWindow.queryLibLuzenta && readyStateOf(document) === 'complete';
    // Checks 1 to 101 may fail and wait on; the 102nd, after about 10.2 seconds, starts
    // regardless. A page that is still loading is then clipped as it stands, while a missing
    // library fails the clip.
    if (ready || checks > mostChecks) {
      // Cleared before the start, so that no later tick can start a second clip.
      clearInterval(timer);
      clipperStart();
    } else {
      console.log(`waiting for preconditions ${clipperWindow.queryLibLuzenta} ${readyStateOf(document)}`);
      checks++;
    }
  }, checkEvery);
}
