/*
 * Adapts the two text editors, Kordo and Dravo, to what `Editor` asks for. `TextEditor` builds the
 * note's markup, reads words back out of saved markup, and does the writing, cutting and template
 * requests by the same commands for both. The subclasses add the built page, the start, the
 * payload of `setup`, and the few commands that differ. `start` has to be done before the first
 * `setup`.
 */
import { expect } from 'vitest';
import { createTemplateService } from '../../host/server/templateService.mjs';
import { commandNames as dravoCommands } from '../../src/dravo/shell/commandNames.ts';
import { commandNames as kordoCommands } from '../../src/kordo/base/commands/commandNames.ts';
import { Editor, type HostCall, type Note } from './Editor.ts';

const templates = { url: 'https://templates.example' };
const user = { userID: '1', displayName: 'Writer', authToken: 'token' };

/** What Kordo and Dravo have in common: the markup, and most commands. */
abstract class TextEditor extends Editor {
  readonly area = 'vq-note';
  /**
   * Read while the object is being built: the constructor of `Editor` has set `isPhone` by then,
   * and the `file` of each subclass is made from this value afterwards.
   */
  protected readonly client = this.isPhone ? 'android' : 'win';

  /**
   * Puts each word in another kind of line: the first in a plain one, the second in a list, the
   * rest behind a checkbox, and the link's text in the last.
   */
  protected markupOf({ words: [first, second, ...rest], link }: Note): string {
    return (
      `<vq-note><div>${first}</div><ul><li><div>${second}</div></li></ul>` +
      rest.map(word => `<div><vq-todo checked="false"/>${word}</div>`).join('') +
      `<div><a href="https://elsewhere.example/">${link}</a></div></vq-note>`
    );
  }

  /**
   * Formatting tags vanish without a trace, so `n1<b>a</b>` stays the one word n1a. Other tags and
   * hard spaces become a space, which keeps the words of neighbouring lines apart.
   */
  async textOf(markup: string): Promise<string> {
    return markup.replace(/<\/?(?:span|b|font)\b[^>]*>/g, '').replace(/<[^>]*>|&nbsp;|&#160;/g, ' ');
  }

  setReadOnly = (on: boolean) => this.exec('active', !on);

  override writing = (word: string): HostCall => [
    'execCommand',
    'paste',
    { values: [{ type: 'text/plain', value: word }] },
  ];

  async putCaretAfter(word: string): Promise<void> {
    await this.press(word);
    await this.page.keyboard.press('End');
  }

  /**
   * Selects from the end of the line back to its start. It waits until the editor's own copy
   * contains the word, as a cut sent earlier might miss the selection. The content is kept as HTML
   * and as plain text for the paste.
   */
  async cut(word: string) {
    await this.putCaretAfter(word);
    await this.page.keyboard.press('Shift+Home');
    await this.selectionIsKnown(word);
    const { html, plain } = JSON.parse(await this.takeSelection());
    const values = [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ];
    return () => this.exec('paste', { values });
  }

  protected abstract takeSelection(): Promise<string>;

  /** A template from a slow service. */
  async ask(_: string, stranger: string) {
    const service = createTemplateService(async () => ({
      vqml: `<vq-note><div>${stranger}</div></vq-note>`,
    }));
    const [{ guid }] = JSON.parse(String(await service('POST', ['new'], Buffer.from('{}'))));
    let release: (() => Promise<void>) | undefined;
    // Answers the page's template requests from the service made above. The first request for this
    // template's content is held back until the caller releases it, and all others are answered at
    // once.
    await this.page.route(`${templates.url}/**`, async route => {
      const request = route.request();
      // Drops the empty string before the first slash and two more segments, so /a/b/content/x
      // becomes content and x.
      const path = new URL(request.url()).pathname.split('/').slice(3).map(decodeURIComponent);
      const body = await service(request.method(), path, Buffer.from(request.postData() ?? ''));
      const headers = { 'Access-Control-Allow-Origin': '*' };
      const answer = () => route.fulfill({ status: body === null ? 404 : 200, headers, body: body ?? '' });
      if (path[0] === 'content' && path[1] === guid && !release) release = answer;
      else await answer();
    });
    await this.exec('applytemplate', { guid });
    // Only when the request is pending can the caller open another note before the answer.
    await expect.poll(() => release, { message: 'the template is asked for' }).toBeDefined();
    return () => release!();
  }
}

export class Kordo extends TextEditor {
  readonly file = `kordo-${this.client}`;
  /** It has text, and nothing of that would be shown. */
  override readonly unreadable = '<vq-note><script>hidden</script></vq-note>';

  override async start(): Promise<void> {
    const env = { client: this.client };
    await this.call('initializeKordo', { rte: { locale: 'en' }, env, user, templates });
  }

  protected payload = ({ guid, readOnly }: Note, vqml: string) => ({
    ...{ guid, vqml, title: 'Note', contentClass: '', source: '' },
    editable: !readOnly,
  });

  commandNames = async () => kordoCommands;
  /**
   * Kordo answers with an object, of which one field is the content's state. In Dravo the whole
   * answer is that value.
   */
  hasChanges = async () => JSON.parse(await this.call('queryCommandValue', 'changes')).contentChanged;
  search = (value: string) => this.call('queryCommandValue', 'search', { value });
  endSearch = () => this.search('');
  /**
   * Copy and cut are commands here that also return what they took, whereas Dravo takes both as
   * queries.
   */
  protected override copy = () => this.exec('copy');
  protected takeSelection = () => this.exec('cut');
}

export class Dravo extends TextEditor {
  readonly file = `dravo-${this.client}`;

  override async start(): Promise<void> {
    // Waited for here because `setup` empties `told`, and the notification would be lost.
    await expect.poll(() => this.told()).toContain('ready');
  }

  protected payload = ({ guid, readOnly }: Note, vqml: string) => ({
    preferredEditor: 'dravo',
    enabledApps: ['wj', 'templatemanager'],
    note: { guid, title: 'Note', contentClass: '' },
    rte: { vqml, locale: 'en', active: !readOnly },
    env: { client: this.client },
    user,
    templates,
  });

  commandNames = async () => dravoCommands;
  hasChanges = async () => JSON.parse(await this.call('queryCommandValue', 'changes'));
  search = (value: string) => this.call('queryCommandValue', 'find', { value });
  endSearch = () => this.search('');
  protected takeSelection = () => this.call('queryCommandValue', 'cut');
}
