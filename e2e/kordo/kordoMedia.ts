/*
 * Supplies media tests with files, with the markup that refers to them, and with editors to show
 * them in. A tag made by media carries just the hash and mime type of an entry in resources;
 * showNote hands the editor the whole list along with the note, so the hash is what joins the two.
 * openClient comes first, since it opens and initializes the editor that showNote then fills.
 */
import type { Browser, Page } from 'playwright';
import { EditorPage } from './editorPage.ts';

/** A minute of silence. */
function recording(): string {
  const rate = 8000;
  // At 8000 one-byte samples a second, a minute takes 480,000 bytes after the 44 of the header.
  // Unsigned 8-bit sound has its middle at 128, so that value throughout is silence.
  const file = Buffer.alloc(44 + rate * 60, 128);
  file.write('RIFF....WAVEfmt ....................data');
  // The keys are byte offsets. Two values fill a pair of 16-bit fields at once: 0x10001 is format
  // 1 with one channel, 0x80001 is one byte a frame with 8 bits a sample.
  const fields = {
    4: file.length - 8,
    16: 16,
    20: 0x10001,
    24: rate,
    28: rate,
    32: 0x80001,
    40: file.length - 44,
  };
  for (const [offset, value] of Object.entries(fields)) file.writeUInt32LE(value, Number(offset));
  return `data:audio/wav;base64,${file.toString('base64')}`;
}

const resource = (digit: string, filename: string, mime: string, url: string) => ({
  hash: digit.repeat(32),
  filename,
  mime,
  url,
  filesize: 2048,
  state: 'loaded',
  metaexist: true,
});

export const resources = {
  pdf: resource('1', 'a.pdf', 'application/pdf', 'res/a.pdf'),
  audio: resource('2', 'talk.wav', 'audio/wav', recording()),
  video: resource('3', 'film.mp4', 'video/mp4', 'res/film.mp4'),
  text: {
    ...resource('4', 'words.txt', 'text/plain', 'data:text/plain,some words to select'),
    viewAsAttachment: false,
  },
  away: { ...resource('5', 'away.pdf', 'application/pdf', ''), state: 'unloaded' },
  picture: resource(
    '6',
    'a.svg',
    'image/svg+xml',
    `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="500" height="120"><rect width="500" height="120" fill="teal"/></svg>')}`,
  ),
};

export const media = (name: keyof typeof resources, marks?: { time: number; text: string }[]) => {
  // Encoding turns the quotes of the JSON into %22, so that they don't end the style attribute.
  const style = marks ? ` style="--vq-marks:${encodeURIComponent(JSON.stringify(marks))};"` : '';
  return `<vq-media hash="${resources[name].hash}" type="${resources[name].mime}"${style}/>`;
};

export const isPhone = (client: string) => client === 'android' || client === 'ios';

export const showNote = (editor: EditorPage, blocks: string, editable = true) =>
  editor.setup(`<vq-note><div>Before</div>${blocks}<div>After</div></vq-note>`, {
    editable,
    resources: Object.values(resources),
  });

/** Some of what a tap does comes by a timer, and nobody's next step is as quick as a test's. */
export const tapDone = (page: Page) =>
  page.evaluate(() => new Promise<void>(resolve => setTimeout(resolve, 20)));

/** A phone's page is narrow and takes touches. */
export async function openClient(browser: Browser, client: string, env: object = {}): Promise<EditorPage> {
  const phone = { hasTouch: true, viewport: { width: 390, height: 800 } };
  const editor = await EditorPage.open(browser, client, isPhone(client) ? phone : {});
  const aiConfig = { helpMeWriteEnabled: true, clientEnabled: true };
  await editor.initialize({ rte: { active: true, aiConfig }, env });
  return editor;
}
