/*
 * Opens the built knowledge graph pages in a real browser and checks what a reader sees and what
 * the page tells its app. Each test gets a page of its own from `open`, sends it notes with
 * `command`, waits for the canvas with `graphVisible`, and then asks `find` where a note has come
 * to lie on the screen. That order matters, because `find` reads the positions that the layout
 * worker has reported and the zoom that the canvas carries. Time in the page is moved on through
 * Playwright's clock, so zooms and glides needn't be waited for. `inked` and `framesAtRest` judge
 * the picture and the page's idleness from outside.
 */
import type { Browser, BrowserContextOptions, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { builtPage, launch } from './browser.ts';

const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

let browser: Browser;
// One browser serves the whole run. Tests stay apart because `open` makes a new context for each
// page.
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

interface Host {
  /**
   * Name and parsed payload of each notification, in the order they came, until `sent` empties the
   * list.
   */
  sent: [string, any][];
  /** Where the layout put the notes. */
  placed: { nodes: { nodeGuid: string; x: number; y: number }[] };
  /**
   * The payload may be an object or its JSON text: the first test sends text, the others objects.
   */
  VQ: { execCommand(name: string, payload?: unknown): void };
}

/** Opens a page from its file, as an app does that has a host object and hears what the layout says. */
async function open(name: 'index' | 'simple', options: BrowserContextOptions & { chip?: boolean } = {}) {
  // `chip` is no option of a browser context, so it is taken out first. The rest is spread after
  // `phone` and wins over it, as `isMobile: false` does in some tests.
  const { chip, ...context } = options;
  const page = await (await browser.newContext({ ...phone, ...context })).newPage();
  const failures: string[] = [];
  // The list goes on filling after `open` has returned, so a test looks at it last.
  page.on('pageerror', error => failures.push(error.message));
  // Runs before the page's own scripts, which must find the host object and the replaced `Worker`
  // when they start. The function is sent to the browser as text and can't see `chip`, hence the
  // argument.
  await page.addInitScript(hasChip => {
    const host = window as unknown as Host & Record<string, unknown>;
    host.sent = [];
    host.corvantaClient = {
      postNotification: (notification: string, info: string) =>
        host.sent.push([notification, JSON.parse(info)]),
    };
    // Listens in on the layout worker without getting in its way: the page's own listeners still
    // hear each message. A later 'complete' replaces the earlier one, so `placed` holds the latest
    // layout.
    window.Worker = class extends Worker {
      constructor(address: string | URL) {
        super(address);
        this.addEventListener('message', ({ data }) => {
          if (data.type === 'complete') host.placed = data;
        });
      }
    };
    if (!hasChip) return;
    // The test machine only emulates a graphics chip, which the page would find out.
    const { getParameter } = WebGL2RenderingContext.prototype;
    // One parameter gets a made-up answer. The others go to the real method, which needs the
    // context as its `this`.
    WebGL2RenderingContext.prototype.getParameter = function (this: WebGL2RenderingContext, name) {
      return name === 0x9246 ? 'Graphics chip' : getParameter.call(this, name);
    };
  }, chip);
  // The clock has to be installed before the page loads, or the page could keep hold of the real
  // timers and `runFor` wouldn't move them.
  await page.clock.install();
  await page.goto(builtPage(`knowledgegraph/${name}`));
  return { page, failures };
}

const command = (page: Page, name: string, payload?: unknown) =>
  page.evaluate(([n, p]) => (window as unknown as Host).VQ.execCommand(n as string, p), [
    name,
    payload,
  ] as const);
/**
 * `splice(0)` hands over the list and empties it in one go, so each call returns just what came
 * since the call before.
 */
const sent = (page: Page) => page.evaluate(() => (window as unknown as Host).sent.splice(0));
const graphVisible = (page: Page) => page.locator('#canvas_wrapper canvas').waitFor({ state: 'visible' });

/** Where a note is on the screen, once the view has come to rest. */
async function find(page: Page, guid: string): Promise<[number, number]> {
  // The opening zoom, a glide and what is drawn after them are over by then.
  await page.clock.runFor(2500);
  // The layout must have reported by now and must know the note. Otherwise this throws, which
  // fails the test.
  return page.evaluate(wanted => {
    const { nodes } = (window as unknown as Host).placed;
    const node = nodes.find(({ nodeGuid }) => nodeGuid === wanted)!;
    const canvas = document.querySelector('#canvas_wrapper canvas') as unknown as {
      __zoom: { x: number; y: number; k: number };
    };
    const { x, y, k } = canvas.__zoom;
    // Scales first and shifts afterwards: a note at x 10 with k 0.5 and a shift of 195 is at 200
    // on the screen. The canvas's own offset isn't added, so tapping there relies on a canvas that
    // begins at the window's top left corner.
    return [node.x * k + x, node.y * k + y] as [number, number];
  }, guid);
}

/** The share of a picture that is not its background. */
async function inked(page: Page): Promise<number> {
  // Only serialisable values cross into the page, so the picture travels as base64 and is decoded
  // there.
  const picture = (await page.screenshot()).toString('base64');
  return page.evaluate(async data => {
    const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
    context.drawImage(bitmap, 0, 0);
    const pixels = new Uint32Array(context.getImageData(0, 0, bitmap.width, bitmap.height).data.buffer);
    // Each pixel is one 32-bit number, and the first one, in the corner, is taken for the
    // background. That works in dark mode too. On a screen of 390 by 844 the tests' limit of 0.002
    // means more than 658 pixels.
    return pixels.filter(pixel => pixel !== pixels[0]).length / pixels.length;
  }, picture);
}

/** How many frames the page asks for while nothing happens: each one costs a phone's battery. */
async function framesAtRest(page: Page): Promise<number> {
  // The handle keeps the counter alive in the page, so its value can be read after the clock has
  // moved on. Call this once the view is at rest, as after `find`, or the opening zoom is counted
  // as well.
  const asked = await page.evaluateHandle(() => {
    const { requestAnimationFrame } = window;
    const count = { frames: 0 };
    window.requestAnimationFrame = callback => {
      count.frames++;
      return requestAnimationFrame(callback);
    };
    return count;
  });
  await page.clock.runFor(1000);
  return (await asked.jsonValue()).frames;
}

/**
 * A star: 'home' is linked with each of the other three. The notes carry no positions, which are
 * left to the layout.
 */
const notes = {
  nodes: ['home', 'plan', 'list', 'trip'].map(nodeGuid => ({
    nodeGuid,
    nodeTitle: `The ${nodeGuid}`,
    nodeInternalUrl: `corvanta:///${nodeGuid}`,
    tags: [{ tagTitle: 'Travel' }],
  })),
  edges: ['plan', 'list', 'trip'].map(destinationNodeGuid => ({
    sourceNodeGuid: 'home',
    destinationNodeGuid,
    edgeType: '0',
  })),
  graphConfig: { locale: 'en', darkmode: false },
};

const devices: [string, boolean][] = [
  ['a graphics chip', true],
  ['none', false],
];

test.each(devices)('the full graph opens from its file and opens a note, with %s', async (_case, chip) => {
  const { page, failures } = await open('index', { chip });
  // Nothing is waited for here, so the page has to report that it is ready by the time it has
  // loaded.
  expect(await sent(page)).toEqual([['ready', { supportWebGL: true }]]);
  await command(page, 'setupKnowledgeGraph', JSON.stringify(notes));
  await graphVisible(page);
  const [x, y] = await find(page, 'trip');
  expect(await inked(page)).toBeGreaterThan(0.002);
  expect(await framesAtRest(page)).toBe(0);
  // Drops what opening the graph has told, so that the first entry below stems from the tap.
  await sent(page);
  await page.touchscreen.tap(x, y);
  expect((await sent(page))[0]).toEqual(['showLinkInfo', { href: 'corvanta:///trip', type: 'internalLink' }]);
  await command(page, 'changeMode', { darkmode: true });
  await page.clock.runFor(100);
  expect(await inked(page)).toBeGreaterThan(0.002);
  expect(failures).toEqual([]);
  await page.context().close();
});

test('the view stays under the fingers', async () => {
  const { page } = await open('index');
  await command(page, 'setupKnowledgeGraph', notes);
  await graphVisible(page);
  const before = await find(page, 'home');
  const client = await page.context().newCDPSession(page);
  // A finger is known by its place in the list, so the points must keep their order from one call
  // to the next. No points at all means that all fingers are lifted.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [number, number][]) =>
    client.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
    });
  const [x, y] = before;
  await touch('touchStart', [x - 40, y], [x + 40, y]);
  // The fingers part evenly around the note, from 80 to 160 pixels, so the point between them
  // stays put and the note with it.
  for (const reach of [50, 60, 70, 80]) await touch('touchMove', [x - reach, y], [x + reach, y]);
  await touch('touchEnd');
  const pinched = await find(page, 'home');
  expect(Math.hypot(pinched[0] - x, pinched[1] - y)).toBeLessThan(1);

  await touch('touchStart', [100, 700]);
  await touch('touchMove', [130, 710]);
  await touch('touchMove', [160, 720]);
  // The finger rests before it is lifted, so that no glide carries the view beyond the 60 and 20
  // pixels it was dragged.
  await page.clock.runFor(200);
  await touch('touchEnd');
  const panned = await find(page, 'home');
  expect(panned).toEqual([expect.closeTo(pinched[0] + 60), expect.closeTo(pinched[1] + 20)]);
  await page.context().close();
});

test('a web view that is folded away and opened again shows the graph where it was', async () => {
  const { page } = await open('simple', { isMobile: false });
  await command(page, 'setupBiDirectionalLink', notes);
  await graphVisible(page);
  const [x, y] = await find(page, 'home');
  for (const size of [{ width: 1, height: 1 }, phone.viewport]) {
    await page.setViewportSize(size);
    // The page learns of a new size in its own time. Each try moves the clock on, until the canvas
    // is as wide as the window, first 1 pixel and then 390.
    await expect
      .poll(async () => {
        await page.clock.runFor(400);
        return page.locator('canvas').evaluate(canvas => canvas.clientWidth);
      })
      .toBe(size.width);
  }
  expect(await find(page, 'home')).toEqual([expect.closeTo(x), expect.closeTo(y)]);
  expect(await inked(page)).toBeGreaterThan(0.002);
  await page.context().close();
});

test('a graph that comes before its web view is shown looks as one that was seen all the time', async () => {
  let seen: [number, number][] | undefined;
  // Some apps let the view grow.
  const growing = [1, 60, 200].map(width => ({ width, height: 2 * width }));
  // The first round opens at full size and sets the measure. The second opens 1 pixel wide and
  // grows over 60 and 200 to the same size.
  for (const [viewport, ...sizes] of [[phone.viewport], [...growing, phone.viewport]]) {
    const { page } = await open('index', { viewport, screen: phone.viewport });
    await command(page, 'setupKnowledgeGraph', notes);
    await graphVisible(page);
    await page.clock.runFor(100);
    for (const size of sizes) await page.setViewportSize(size);
    const look = async () => {
      const places: [number, number][] = [];
      for (const { nodeGuid } of notes.nodes) {
        const [x, y] = await find(page, nodeGuid);
        places.push([Math.round(x), Math.round(y)]);
      }
      return places;
    };
    // The page hears of its new size in a frame of its own.
    if (seen) await expect.poll(look).toEqual(seen);
    else seen = await look();
    await page.context().close();
  }
});

test('a smaller window still shows all notes, until the user has chosen what to see', async () => {
  const { page } = await open('index', { isMobile: false });
  await command(page, 'setupKnowledgeGraph', notes);
  await graphVisible(page);
  const inView = async () => {
    const places = [];
    for (const { nodeGuid } of notes.nodes) places.push(await find(page, nodeGuid));
    // The limits are those of the window that is set next, 200 by 500.
    return places.every(([x, y]) => x > 0 && x < 200 && y > 0 && y < 500);
  };
  await page.setViewportSize({ width: 200, height: 500 });
  await expect.poll(inView).toBe(true);
  await page.mouse.move(100, 250);
  // Turning the wheel is the user's choice of what to see. From here on a new size must leave the
  // scale exactly as it is.
  await page.mouse.wheel(0, -400);
  const before = await page.evaluate(() => (document.querySelector('canvas') as any).__zoom.k);
  await page.setViewportSize({ width: 180, height: 500 });
  await page.clock.runFor(1000);
  expect(await page.evaluate(() => (document.querySelector('canvas') as any).__zoom.k)).toBe(before);
  await page.context().close();
});

test('who touches the graph while it opens sees all notes, too', async () => {
  const { page } = await open('index');
  const nodes = Array.from({ length: 300 }, (_, i) => ({ nodeGuid: `n${i}`, nodeTitle: `${i}` }));
  await command(page, 'setupKnowledgeGraph', { nodes, edges: [] });
  await graphVisible(page);
  const scale = () => page.evaluate(() => (document.querySelector('canvas') as any).__zoom.k);
  // Goes forward in small steps to catch the opening zoom on its way: it has begun, but isn't at
  // its end, which lies below 0.5.
  await expect
    .poll(async () => {
      await page.clock.runFor(50);
      return scale();
    })
    .toBeLessThan(0.95);
  await page.touchscreen.tap(200, 400);
  await page.clock.runFor(2000);
  expect(await scale()).toBeLessThan(0.5);
  await page.context().close();
});

test('a file that is dropped on the graph does not open in its place', async () => {
  const { page } = await open('simple');
  // `dispatchEvent` returns false when a listener has prevented the default, which for a dropped
  // file would be to open it.
  const opens = () => document.body.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true }));
  expect(await page.evaluate(opens)).toBe(false);
  await page.context().close();
});

test('a canvas that gets no drawing context ends in the error view', async () => {
  const { page } = await open('index', { chip: true });
  await page.evaluate(() => {
    const { getContext } = HTMLCanvasElement.prototype;
    // 2D contexts are still given out, while any other kind gets null, which is also what a
    // browser returns when it can't make one.
    Object.assign(HTMLCanvasElement.prototype, {
      getContext(this: HTMLCanvasElement, kind: string) {
        return kind === '2d' ? Reflect.apply(getContext, this, [kind]) : null;
      },
    });
  });
  await command(page, 'setupKnowledgeGraph', notes);
  await page.getByText('The graph could not be drawn.').waitFor();
  await page.context().close();
});

test('the links of one note, which is alone at first', async () => {
  const { page, failures } = await open('simple');
  // The links to the three other notes are sent along, but without their notes. They mustn't count
  // as links.
  await command(page, 'setupBiDirectionalLink', {
    ...notes,
    nodes: notes.nodes.slice(0, 1),
    currentNodeGuid: 'home',
  });
  await page.getByText('No other note is linked with this one yet.').waitFor();
  await command(page, 'updateBiDirectionalLink', { ...notes, currentNodeGuid: 'home' });
  await page.getByText('No other note').waitFor({ state: 'detached' });
  await graphVisible(page);
  const [x, y] = await find(page, 'list');
  await page.touchscreen.tap(x, y);
  expect((await sent(page)).map(([name]) => name)).toContain('showLinkInfo');
  expect(failures).toEqual([]);
  await page.context().close();
});

test.each(devices)('bad data still gives a graph, seen from afar, with %s', async (_case, chip) => {
  const { page, failures } = await open('index', { chip });
  // The titles take turns by `i % 4`: missing, null, markup that mustn't run, and a thousand
  // characters.
  const nodes = Array.from({ length: 2500 }, (_, i) => ({
    nodeGuid: `n${i}`,
    nodeTitle: [undefined, null, '<img src=x onerror=alert(1)>', 'long '.repeat(200)][i % 4],
  }));
  // A note linked with itself, the same link twice and once more in reverse, then links with one
  // end or both ends unknown.
  const edges = [
    ['n1', 'n1'],
    ['n1', 'n2'],
    ['n1', 'n2'],
    ['n2', 'n1'],
    ['n1', 'gone'],
    ['gone', 'away'],
  ].map(([sourceNodeGuid, destinationNodeGuid]) => ({ sourceNodeGuid, destinationNodeGuid, edgeType: 0 }));
  await command(page, 'setupKnowledgeGraph', { nodes, edges });
  await graphVisible(page);
  // The place isn't used. The call lets the view come to rest, and it fails if the note was never
  // placed.
  await find(page, 'n1');
  expect(await inked(page)).toBeGreaterThan(0.002);
  expect(failures).toEqual([]);
  await page.context().close();
});

test('titles are measured as wide as they are drawn, in Chinese too', async () => {
  const { page } = await open('simple');
  const widths = await page.evaluateHandle(() => {
    const seen = new Set<number>();
    for (const { prototype } of [CanvasRenderingContext2D, OffscreenCanvasRenderingContext2D]) {
      const { measureText, fillText } = prototype;
      // Measures with the original method, as the replaced one would call itself without end. The
      // width is that of the font set at this moment, be it for measuring or for drawing.
      const note = (context: CanvasText, text: string) => {
        if (text.startsWith('Meeting')) seen.add(Math.round(measureText.call(context, text).width));
      };
      prototype.measureText = function (text) {
        note(this, text);
        return measureText.call(this, text);
      };
      prototype.fillText = function (text, x, y) {
        note(this, text);
        fillText.call(this, text, x, y);
      };
    }
    return seen;
  });
  const nodes = notes.nodes.map(node => ({ ...node, nodeTitle: 'Meeting minutes 2020' }));
  await command(page, 'setupBiDirectionalLink', { ...notes, nodes, graphConfig: { locale: 'zh_CN' } });
  await graphVisible(page);
  await find(page, 'home');
  // Two widths would mean that a title was measured in another font than it is drawn in, or was
  // cut short. An empty set fails as well, so the titles must really have been seen.
  expect(await widths.evaluate(seen => [...seen])).toHaveLength(1);
  await page.context().close();
});
