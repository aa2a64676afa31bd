/*
 * Clips a small web page into a note through the host app's own page and compares the stored
 * markup piece by piece. One server here plays the web site, the host app holds the notes, and a
 * fresh browser page drives its form for each test. The article takes two ways in, by its address
 * and as saved files, and must come out the same. Notes outlive a test, so the tests compare with
 * the count they began with.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { startHostApp } from '../hostApp.ts';

const host = await startHostApp();
const { notes } = host;
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mNk+M9Qz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC',
  'base64',
);
const sentence = 'Twice a day the sea leaves the harbour, and twice it returns to the boats that wait. ';

let browser: Browser;
let site: Server;
let page: Page;

/**
 * Port 0 lets the system choose a free port. It is known only once the server listens, so
 * addressOf may be called only after this has resolved.
 */
const listen = (server: Server) => new Promise<void>(resolve => server.listen(0, 'localhost', resolve));
const addressOf = (server: Server) => `http://localhost:${(server.address() as AddressInfo).port}/`;

/** A page with a table of its own kind, that also tries to read the notes of the app that clips it. */
const article = () => `<!doctype html><title>How tides work - Harbour Paper</title>
  <body><ul>${'<li><a href="/x">Ferry times</a></li>'.repeat(20)}</ul>
  <div id="story"><h1>How tides work</h1><p>${sentence.repeat(6)}</p><img src="sea.png" width="300" height="200"><img src="data:image/png;base64,undefined" width="90" height="90">
  <h2>Three things</h2><ol><li>The moon <img src="sea.png" width="50" height="40"></li><li>The<b> sun</b></li></ol><p>${sentence.repeat(6)}</p>
  <table><tr><th>Day</th><th>High</th></tr><tr><td>Monday</td><td>06:12</td></tr></table>
  <pre><span style="display:block">if (ebb)</span>  wait()<br>sail()</pre><div style="white-space:pre">  moon:
    full</div><ol start="4"><li>Neaps<ul><li>Low</li></ul>and high</li><li>Springs</li></ol><p>Surf <img src="sea.png" alt="🌊" width="16" height="16"><i style="position:absolute;left:-9999px">wave</i></p><h3>Boats<ul><li>Sloop</li></ul></h3><p><a href="magnet:?xt=tides">Tables</a> <a href="javascript:void 0">Print</a></p><p id="stolen">Nothing.</p></div>
  <script>
    function Map() {}
    try { stolen.textContent = 'Stolen: ' + parent.document.title } catch {}
    fetch('${host.address}api/notes').then(r => r.text()).then(t => { stolen.textContent = 'Stolen: ' + t }).catch(() => {})
  </script>`;

beforeAll(async () => {
  // Any path but the picture's is answered with the article.
  site = createServer((request, response) => {
    const isPicture = request.url === '/sea.png';
    response.writeHead(200, { 'Content-Type': isPicture ? 'image/png' : 'text/html' });
    response.end(isPicture ? picture : article());
  });
  await listen(site);
  browser = await launch();
});

beforeEach(async () => {
  page = await browser.newPage();
  await page.goto(host.address);
  await page.getByRole('combobox', { name: 'Program' }).selectOption('clip');
});

afterEach(() => page.close());

afterAll(async () => {
  await browser.close();
  host.stop();
  site.close();
});

test.each(['an address', 'a saved page'])(
  '%s becomes a note with its text, its lists and its pictures',
  async from => {
    const before = (await notes.list()).length;
    if (from === 'an address') {
      await page.getByLabel('Address on this machine').fill(addressOf(site));
      await page.getByRole('button', { name: 'Clip', exact: true }).click();
    } else {
      // The saved page names its picture "tides_files/sea.png" while the file comes as plain
      // "sea.png", so the two have to be brought together by the last part of the path.
      await page.locator('input[type=file]').setInputFiles([
        {
          name: 'tides.html',
          mimeType: 'text/html',
          buffer: Buffer.from(article().replaceAll('sea.png', 'tides_files/sea.png')),
        },
        { name: 'sea.png', mimeType: 'image/png', buffer: picture },
      ]);
    }
    // Clipping goes on after the click or the choice of files, so the test waits for the count to
    // rise by one.
    await expect.poll(async () => (await notes.list()).length, { timeout: 20_000 }).toBe(before + 1);
    // Relies on the list having the newest note first.
    const [note] = await notes.list();
    expect(note.title).toBe('How tides work');
    expect(note.vqml).toContain(`${sentence.trim()}</div>`);
    // The same picture is used at widths 50 and 300; both places must name the hash of the one
    // resource.
    const shown = `<vq-media hash="${Object.keys(note.resources)[0]}" type="image/png" width="50"/>`;
    // A picture can't stay inside a list item here: it splits the list, and the second part goes
    // on counting from 2. The space before "sun" moves out of the bold.
    expect(note.vqml).toContain(
      `<ol><li><div>The moon</div></li></ol>${shown}<ol start="2"><li><div>The <b>sun</b></div></li></ol>`,
    );
    expect(note.vqml).toContain('<td><div>Monday</div></td>');
    // The magnet link stays a link, while the script link keeps only its word.
    expect(note.vqml).toContain('<div><a href="magnet:?xt=tides">Tables</a> Print</div>');
    // The span shown as a block ends its line just as the <br> does, and the two spaces before
    // wait() are kept.
    expect(note.vqml).toContain('--vq-codeblock:true;">if (ebb)\n  wait()\nsail()</div>');
    // Outside a code block, leading spaces become no-break spaces and the line break becomes
    // <br/>, or they would collapse.
    expect(note.vqml).toContain('<div>\u00a0\u00a0moon:<br/>\u00a0\u00a0\u00a0\u00a0full</div>');
    // Text after a nested list has no place in the item any more, so it becomes a line of its own
    // and the numbering goes on at 5.
    expect(note.vqml).toContain(
      '<ol start="4"><li><div>Neaps</div></li><ul><li><div>Low</div></li></ul></ol><div>and high</div><ol start="5"><li><div>Springs</div>',
    );
    // The small picture is replaced by its alternative text, and the word placed far off the
    // screen is gone.
    expect(note.vqml).toContain('<div>Surf 🌊</div>');
    expect(note.vqml).toContain('<h3>Boats</h3><ul><li><div>Sloop</div></li></ul>');
    // The paragraph still has its first text, so the page's script got to neither the app's title
    // nor its notes. "Ferry" would show that the menu had come along.
    expect(note.vqml).toContain('Nothing.');
    expect(note.vqml).not.toMatch(/Ferry|Stolen/);
    const [hash] = Object.keys(note.resources);
    expect(note.vqml).toContain(`<vq-media hash="${hash}" type="image/png" width="300"/>`);
  },
);

test('an address elsewhere is refused', async () => {
  await page.getByLabel('Address on this machine').fill('http://example.com/');
  await page.getByRole('button', { name: 'Clip', exact: true }).click();
  // The refusal is shown in the status line some time after the click, hence the poll.
  await expect
    .poll(() => page.getByRole('status').textContent())
    .toContain('There is no page of this machine');
});
