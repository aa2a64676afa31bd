/*
 * Drives a MindMapPage from both sides: the host's commands and queries go in through its public
 * methods, and the user's actions come in as events on the bus of a fake core. What the page tells
 * the host is collected in `sent`, and what it asks of the core in the core's `calls` and `data`.
 * Loading is asynchronous, so tests that need a running core first wait until the page listens to
 * it. The host object, `sent` and the latest core are shared by the tests and reset before every
 * one. Many cases turn on three trees: what the host last had, what is shown now, and what the
 * host sends next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EventManager } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteLives } from '../base/noteLives';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { generateBlockVqml, generateVqmlWithData, readTreeOfNote } from '../base/tree/treeStorage';
import { walkTree } from '../base/tree/walkTree';
import { unsavedChanges } from '../base/unsavedChanges';
import { MindMapPage } from './MindMapPage';
import { log } from './pageLog';

/**
 * Pairs of notification name and parsed payload, in the order in which the host got them. Tests
 * that compare the whole list empty it after `open`, since a setup sends notifications of its own.
 */
let sent: [string, any][] = [];
const names = () => sent.map(([name]) => name);
const host = globalThis as any;

/** A core that shows nothing: what the page asks of it is written down. */
class FakeCore {
  /**
   * The core made last, so a change of view replaces it. It is the bare object and not the proxy
   * that the page holds, but both share the same fields: the proxy traps reads alone, so what is
   * written through it lands here.
   */
  static last: FakeCore;
  readonly bus = new EventManager();
  readonly calls: unknown[][] = [];
  /**
   * The page looks a name up here before its own tables. "content", "resources" and "createlink"
   * are missing on purpose of the lookup: they fall through to the page's commands, while
   * "mindmapmodule" is answered by the core.
   */
  readonly commands = {
    execs: { switchmode: () => {}, cancelediting: () => {} },
    queryValue: { mindmapmodule: () => {} },
  };
  data: MindMapRoot;

  constructor(readonly configs: MindMapConfigs) {
    FakeCore.last = this;
    this.data = configs.data!;
    // Fields and methods that exist are handed out as they are; for other names the caller gets a
    // function that notes its call and returns undefined. So optional calls such as
    // `setResourceBaseUrlList?.()` do run, and can be found in `calls`.
    const answer = new Proxy(this, {
      get: (core, name) =>
        name in core ? (core as any)[name] : (...args: unknown[]) => void core.calls.push([name, ...args]),
    });
    // The page stores the core once the constructor has returned, and `followCore` gives up when
    // it finds none. Calling back from within the constructor would therefore leave the page
    // without a core, so the callback waits for a timer.
    setTimeout(() => configs.callback?.());
    // biome-ignore lint/correctness/noConstructorReturn: every operation of a core is there.
    return answer;
  }
  subscribe(name: string, handler: () => void) {
    this.bus.subscribe(name, handler);
  }
  getData() {
    return this.data;
  }
  /**
   * Answers with the shown tree, whatever the name. The page turns this object into JSON text and,
   * if a newer tree was waiting, puts the merged one in place of `vqml`.
   */
  queryCommandValue() {
    return { vqml: generateBlockVqml(this.data), base64: '' };
  }
  /**
   * The page may pass a second argument that says what to carry over; it has no effect here.
   */
  update(tree: MindMapRoot) {
    this.data = tree;
  }
  /** What a user does. */
  change(fields: Partial<MindMapRoot>) {
    // The nodes as they were go to `unsavedChanges` together with the new tree, because the page
    // merges by that record. A test that assigns `data` directly skips it, which is enough for
    // comparing trees but not for a merge.
    const before = this.data;
    this.data = { ...before, ...fields };
    unsavedChanges.noteChange(walkTree(before), this.data);
  }
}

const load = async () => FakeCore as any;
/**
 * The fields of `tree` come last and win, so `vqml({ name: 'newer' })` keeps the id '1' and is
 * still the same note's root.
 */
const vqml = (tree: object) => generateVqmlWithData({ id: '1', name: 'root', ...tree });

async function open(payload: any = {}): Promise<MindMapPage> {
  const page = new MindMapPage({ mindmap: load, outline: load });
  // The spread inside `rte` lets a test give resources alone and still get a readable root tree,
  // or replace that tree with its own.
  expect(page.setup({ ...payload, rte: { vqml: vqml({}), ...payload.rte } })).toBe(1);
  // A listener for 'updated' shows that the core's callback has run and the connector is attached.
  // Before that, events dispatched on the bus would reach nobody.
  await vi.waitFor(() => expect(FakeCore.last?.bus.size('updated')).toBe(1));
  return page;
}

beforeEach(() => {
  sent = [];
  // Without this, `open` could take the previous test's core, which already has its listener, for
  // the new one.
  FakeCore.last = undefined as any;
  host.noteEditor = { handlePageEvent: (name: string, info: string) => sent.push([name, JSON.parse(info)]) };
});
afterEach(() => {
  delete host.noteEditor;
  delete host.corvantaClient;
});

test('a setup tells the host at once, and loads the wanted core', async () => {
  const page = await open({ outlineModeEnabled: true });
  // Both are sent within `setup` itself, before the loader's promise resolves. Sharing is
  // announced first because this note has no resources; with some, it waits for their addresses.
  // Later notifications may follow, hence the slice.
  expect(names().slice(0, 2)).toEqual(['exportOrShareEnabled', 'setupDone']);
  expect([page.mode, FakeCore.last.data.mode]).toEqual(['outline', 'outline']);
});

test('an export is told to be possible once the core has the addresses that it needs', async () => {
  const children = [{ id: '2', name: '', relatedImage: { hash: 'h' } }];
  const page = await open({ rte: { vqml: vqml({ children }), resources: [{ hash: 'h' }] } });
  let given: unknown;
  host.noteEditor.handlePageEvent = (name: string) => {
    // `??=` keeps the first answer, even if it is false. A core that gets its list after the host
    // was told would thus fail the test, although it has the list in the end.
    if (name === 'exportOrShareEnabled')
      given ??= FakeCore.last.calls.some(([call]) => call === 'setResourceBaseUrlList');
  };
  page.execCommand('setResourcesBaseUrlList', [{ hash: 'h', baseUrl: 'b' }]);
  await expect.poll(() => given).toBe(true);
});

test('a core that can’t be fetched is fetched again', async () => {
  // The first call rejects and the later ones fall back to `load`.
  const fetchCore = vi.fn(load).mockRejectedValueOnce(new Error('offline'));
  const page = new MindMapPage({ mindmap: fetchCore });
  page.setup({ rte: { vqml: vqml({ name: 'kept' }) } });
  // The page pauses 2000 ms before it tries again, longer than `waitFor` waits by default.
  await vi.waitFor(() => expect(page.editorDelegator?.getData()).toMatchObject({ name: 'kept' }), 10_000);
});

test('a tree that cannot be read fails, and there is nothing to save over it', () => {
  const page = new MindMapPage({ mindmap: load });
  // The markup can be found but the JSON in it is cut short; in the next call the payload itself
  // is no JSON. Both end in the failure branch of `setup`, which drops the configs and the known
  // tree, so a query for content has nothing to answer with.
  expect(page.setup({ rte: { vqml: '<center>{"id":</center>' } })).toBe(0);
  expect(page.setup('{')).toBe(0);
  expect(page.queryCommandValue('content')).toBeUndefined();
});

// A null counts like a missing field, and a null among the resources is passed over. The name
// follows both the locale and the view that was chosen. No waiting is needed, as `setup` fills
// `configs` before a core is loaded.
test.each([
  [{}, '思维导图笔记'],
  [{ note: null, env: null, user: null, rte: { locale: null, resources: [null] } }, '思维导图笔记'],
  [{ rte: { locale: 'en' } }, 'Mindmap note'],
  [{ outlineModeEnabled: true, rte: { locale: 'en' } }, 'Outline note'],
])('a new note of %j is called %s', (payload, name) => {
  const page = new MindMapPage({ mindmap: load, outline: load });
  page.setup(payload as object);
  expect(page.configs?.data).toMatchObject({ id: '1', name, initCreated: '1' });
});

test('a picture that was put in a moment ago is the host’s to delete, like any other', async () => {
  const page = await open();
  // The guid arrives with this command and not with the setup, so the deletion below has to find
  // it among resources that were added later.
  page.execCommand('resources', [{ hash: 'h', guid: 'g', url: 'u' }]);
  FakeCore.last.bus.dispatch('deleteImage', { data: { id: '1', hash: 'h' } });
  expect(sent.at(-1)).toMatchObject(['deleteImage', { resourceGuid: 'g' }]);
});

test('neither texts nor tokens of the user reach the log', async () => {
  const logged = vi.spyOn(log, 'info');
  const page = await open({
    user: { authToken: 'SECRET' },
    rte: { vqml: vqml({ name: 'SECRET' }), resources: [{ hash: 'h', url: 'SECRET' }] },
  });
  page.execCommand('content', JSON.stringify({ content: vqml({ name: 'SECRET' }) }));
  page.execCommand('createlink', { url: 'SECRET' });
  FakeCore.last.bus.dispatch('firstSave', { name: 'SECRET' });
  FakeCore.last.bus.dispatch('linkClicked', { data: { id: 'a', relatedUrl: { url: 'SECRET' } } });
  // Makes sure that there was something to look through: with nothing logged, the next check would
  // pass without proving anything.
  expect(logged.mock.calls.length).toBeGreaterThan(5);
  expect(JSON.stringify(logged.mock.calls)).not.toContain('SECRET');
  logged.mockRestore();
});

test('one host object hears each notification', async () => {
  const heard = vi.fn();
  host.corvantaClient = { postNotification: heard };
  // Both host objects exist here, and the notification goes to this one alone. A missing payload
  // is sent as an empty JSON object.
  new MindMapPage({ mindmap: load }).notifyDelegator.notify('x');
  expect(heard).toHaveBeenCalledWith('x', '{}');
  expect(sent).toEqual([]);
});

test('a change is reported once', async () => {
  const page = await open();
  FakeCore.last.data = { ...FakeCore.last.data, name: 'new' };
  // Asking has an effect: the first query stores the current tree as the one the host knows, so
  // the second finds no difference.
  expect([page.queryCommandState('rte.changes'), page.queryCommandState('rte.changes')]).toEqual([
    true,
    false,
  ]);
  expect(JSON.parse(page.queryCommandValue('stats')!).firstLine).toBe('root');
});

// Content comes as JSON text or as an object, and flags as strings or booleans. After a newer tree
// without unsaved words in it, the page takes the core's own data as what the host has, so the
// comparison finds them equal.
test.each([
  ['content', JSON.stringify({ content: vqml({ name: 'from the host' }) })],
  ['rte.content', { content: vqml({ name: 'from the host' }) }],
  ['darkmode', 'true'],
  ['content.active', false],
  ['setResourcesBaseUrlList', [{ hash: 'h', baseUrl: 'b' }]],
])('what the host itself sends by "%s" is no change to save', async (command, value) => {
  const page = await open();
  page.execCommand(command, value);
  expect(page.queryCommandState('rte.changes')).toBe(false);
  expect(names()).not.toContain('contentChanged');
});

test.each([0, 10])(
  'newer content that comes while the core loads, %i turns after setup, is what shows',
  async turns => {
    const page = new MindMapPage({ mindmap: load, outline: load });
    page.setup({ rte: { vqml: vqml({}) } } as any);
    // Only promise callbacks run in these turns, no timers. After 0 turns no core exists yet, and
    // it is made with the newer tree. After 10 the core has been made with the old tree but hasn't
    // called back, so `followCore` must update it.
    for (let turn = 0; turn < turns; turn++) await Promise.resolve();
    page.execCommand('content', { content: vqml({ name: 'newer' }) });
    await vi.waitFor(() => expect(FakeCore.last?.bus.size('updated')).toBe(1));
    expect(FakeCore.last.data.name).toBe('newer');
    expect(page.queryCommandState('rte.changes')).toBe(false);
  },
);

test('words that the host has not been given yet stay in the newer tree that it sends, and are told', async () => {
  // The first letter is the id, so 'a' and 'a1' are two texts of one node.
  const children = (...names: string[]) => ({ children: names.map(name => ({ id: name[0], name })) });
  const page = await open({ rte: { vqml: vqml(children('a', 'b', 'c')) } });
  FakeCore.last.change(children('a1', 'b', 'c'));
  // Hearing of a change isn't having it.
  expect(page.queryCommandState('rte.changes')).toBe(true);
  page.execCommand('content', { content: vqml(children('a', 'b2')) });
  // Node a was changed here alone and keeps 'a1'; b was changed by the host alone and becomes
  // 'b2'; c was untouched here and is missing from the host's tree, so it goes.
  expect(FakeCore.last.data.children!.map(({ name }) => name)).toEqual(['a1', 'b2']);
  expect(names()).toContain('contentChanged');
  expect(page.queryCommandState('rte.changes')).toBe(true);
});

test('what the host has not been given yet stays in the newer tree that it sends, and is told', async () => {
  type Made = [text: string, more?: object, ...children: Made[]];
  const tree = (...nodes: Made[]): { children: MindMapNode[] } => ({
    children: nodes.map(([name, more, ...below]) => ({ id: name[0], name, ...more, ...tree(...below) })),
  });
  const shape = ({ name, children }: MindMapNode): string =>
    name + (children?.length ? `(${children.map(shape).join(' ')})` : '');
  const remark = { remark: { htmlContent: '<p>mine</p>' } };
  const page = await open({ rte: { vqml: vqml(tree(['a'], ['b', {}, ['c']], ['d'], ['e'], ['f'])) } });
  // A text was split, and the new node took those below it along.
  const current = tree(['a1'], ['n', {}, ['m']], ['b', {}, ['o'], ['c']], ['d', remark], ['e2'], ['f']);
  FakeCore.last.change(current);
  const theirs = tree(['b'], ['a', {}, ['x']], ['d3']);
  page.execCommand('content', { content: vqml(theirs) });
  // The host's order leads: b, a, d. Inside it, o is new here and stays under b, while c,
  // unchanged here and dropped there, goes. Node a has its text from here and x from the host, and
  // n with m follows it. Node d joins the host's text with the remark from here. The host dropped
  // both e and f, but e was edited here, so it survives as e2.
  expect(shape(FakeCore.last.data)).toBe('root(b(o) a1(x) n(m) d3 e2)');
  expect(FakeCore.last.data.children!.find(({ id }) => id === 'd')).toMatchObject(remark);
  expect(names()).toContain('contentChanged');
  expect(page.queryCommandState('rte.changes')).toBe(true);
});

test('a search or a snapshot locks the note, for what the host asks and sends too', async () => {
  const page = await open();
  const stats = () => JSON.parse(page.queryCommandValue('stats')!);
  expect(stats()).toMatchObject({ isEditable: true, isReadyOnly: false });
  const unlock = noteLives.current.access.lock();
  page.execCommand('rte.content', { content: vqml({ name: 'newer' }) });
  // The newer tree is held back while the lock lasts, and the core goes on showing 'root'. After
  // the unlock it is put in by a timer, so the last check has to poll.
  expect([stats().isEditable, stats().isReadyOnly, FakeCore.last.data.name]).toEqual([false, true, 'root']);
  unlock();
  expect(stats().isEditable).toBe(true);
  // What is written from now on would be saved over it.
  await expect.poll(() => FakeCore.last.data.name).toBe('newer');
});

// The two queries take different ways: the page answers "content" itself, while "mindmapmodule" is
// answered by the core, which knows just the shown tree and needs the page to write the merged one
// into its answer.
test.each([
  ['note', 'content', 'value'],
  ['block of a note', 'mindmapmodule', 'vqml'],
])('a %s saved during a search has the newer tree that waits in it', async (_, query, markup) => {
  const shapeOf = ({ children }: MindMapRoot) => children!.map(({ id, name }) => `${id}:${name}`).join(' ');
  const children = (...names: string[]) => ({ children: names.map(name => ({ id: name[0], name })) });
  const page = await open({ rte: { vqml: vqml(children('a', 'b')) } });
  const save = () => readTreeOfNote(JSON.parse(page.queryCommandValue(query)!)[markup]);
  const send = (...names: string[]) => page.execCommand('rte.content', { content: vqml(children(...names)) });
  FakeCore.last.change(children('a1', 'b', 'n'));
  const unlock = noteLives.current.access.lock();
  send('a', 'b2', 'c');
  expect(page.queryCommandState('rte.changes')).toBe(true);
  // Shown are a1, b and the new n; waiting are a, b2 and c. The save joins them without touching
  // the core, and counts as read by the host.
  expect(shapeOf(save())).toBe('a:a1 b:b2 n:n c:c');
  expect(page.queryCommandState('rte.changes')).toBe(false);
  // Somebody else goes on from what was saved.
  send('a3', 'b2', 'c');
  // Node n was in the tree that the host has read, so its absence now is a deletion and no longer
  // an unsaved addition. For the same reason a3 wins over a1.
  expect(shapeOf(save())).toBe('a:a3 b:b2 c:c');
  unlock();
  await expect.poll(() => shapeOf(FakeCore.last.data)).toBe('a:a3 b:b2 c:c');
});

test('a reader who goes on in the other view has the latest of the newer trees that came', async () => {
  const children = (...names: string[]) => ({ children: names.map(name => ({ id: name[0], name })) });
  const page = await open({ rte: { vqml: vqml(children('a', 'b')) } });
  const before = FakeCore.last;
  const send = (...names: string[]) => page.execCommand('rte.content', { content: vqml(children(...names)) });
  page.execCommand('content.active', false);
  send('a1', 'b', 'c');
  before.bus.dispatch('changeMode', 'outline');
  // Gives false until the other core exists, then its number of listeners, so the old core's
  // listener can't end the wait.
  await expect.poll(() => FakeCore.last !== before && FakeCore.last.bus.size('updated')).toBe(1);
  send('a2', 'b');
  page.execCommand('content.active', true);
  // The first newer tree went along into the outline, c included. The second one lacks c and
  // replaces it as a whole once the host allows editing.
  await expect.poll(() => FakeCore.last.data.children!.map(({ name }) => name)).toEqual(['a2', 'b']);
});

test('words that another splits off during a search stand once, also in the other view and in the next tree', async () => {
  // Ids go by position here, so a text split in two keeps n0 for its first part and gets n1 for
  // the second.
  const children = (...names: string[]) => ({ children: names.map((name, i) => ({ id: `n${i}`, name })) });
  const page = await open({ rte: { vqml: vqml(children('one two')) } });
  const before = FakeCore.last;
  const send = (...names: string[]) => page.execCommand('rte.content', { content: vqml(children(...names)) });
  before.change(children('one two three'));
  const unlock = noteLives.current.access.lock();
  send('one', 'two');
  before.bus.dispatch('changeMode', 'outline');
  await expect.poll(() => FakeCore.last !== before && FakeCore.last.bus.size('updated')).toBe(1);
  unlock();
  send('one', 'two', 'more');
  // The merge keeps 'one two three' in n0 and leaves out n1, as its 'two' already stands there.
  // That omission is noted as a change, or the next tree, which still has n1, would bring the word
  // back. The third node is new and comes in.
  expect(FakeCore.last.data.children!.map(({ name }) => name)).toEqual(['one two three', 'more']);
});

test('an image from the host goes to the node that asked, at most 300 wide', async () => {
  const page = await open();
  FakeCore.last.bus.dispatch('insertImage', 'a');
  expect(names()).toContain('insertImage');
  page.execCommand('resources', [{ hash: 'h', url: 'u', width: 800, height: 600 }]);
  // The width is cut from 800 to 300, and the height follows in proportion: 600 * 300 / 800 = 225.
  // The original size stays in the record beside the new one.
  const [, id, image] = FakeCore.last.calls.find(([name]) => name === 'handleNodeImageChange')!;
  expect([id, JSON.parse(image as string)]).toEqual([
    'a',
    { hash: 'h', url: 'u', width: 800, height: 600, resizeWidth: 300, resizeHeight: 225 },
  ]);
});

test.each<[string, string, unknown, string]>([
  ['picture', 'resources', [{ hash: 'h', url: 'u' }], 'handleNodeImageChange'],
  ['link', 'createlink', { type: 'link', url: 'https://l.test/' }, 'handleNodeLinkChange'],
])('a %s that comes while the note is locked goes to its node right after', async (_, name, value, call) => {
  const page = await open();
  const nodes = () => FakeCore.last.calls.filter(([made]) => made === call).map(([, id]) => id);
  // Has the same shape as `access.lock`: it locks, and returns what unlocks. The loop can thus run
  // both kinds, with a node of its own for each, so calls from the first round can't satisfy the
  // second.
  const byHost = () => {
    page.execCommand('content.active', false);
    return () => page.execCommand('content.active', true);
  };
  for (const [node, lock] of Object.entries({ a: () => noteLives.current.access.lock(), b: byHost })) {
    FakeCore.last.bus.dispatch('insertImage', node);
    const unlock = lock();
    page.execCommand(name as never, value as never);
    // The user moves on to another node before the lock ends. The delivery must still go to the
    // node that was meant when the command came, not to 'c'.
    FakeCore.last.bus.dispatch('editedNodeChanged', 'c');
    expect(nodes()).not.toContain(node);
    unlock();
    await expect.poll(nodes).toContain(node);
  }
});

test('content is taken only while the note may be edited, or once it may be', async () => {
  const page = await open();
  // As some hosts write it.
  page.execCommand('content.active', 'false');
  page.execCommand('rte.content', { content: vqml({ name: 'newer' }) });
  expect(FakeCore.last.data.name).toBe('root');
  page.execCommand('content.active', true);
  // Or what is written next would be saved over it.
  await expect.poll(() => FakeCore.last.data.name).toBe('newer');
  page.execCommand('rte.content', { content: vqml({ name: 'taken' }) });
  expect(FakeCore.last.data.name).toBe('taken');
  // Unreadable content throws to the caller before anything is replaced, so the tree taken last
  // stays on the page.
  expect(() => page.execCommand('content', JSON.stringify({ content: '<center>{</center>' }))).toThrow(
    '[RETRIEVE DATA FROM VQML FAILED]',
  );
  expect(FakeCore.last.data.name).toBe('taken');
});

// The expected lists are complete and in order. A node with a place is told under three names, and
// a link's address goes out as both `href` and `url`, without its title.
test.each([
  ['a press beside the tree', 'nodeClicked', [{}], [['mindmapclick', { type: 'blank' }]]],
  [
    'a text that is opened',
    'nodeClicked',
    [{ id: 'a', editing: true }],
    [['mindmapclick', { type: 'edit' }]],
  ],
  [
    'a node with its place',
    'nodeClicked',
    [{ id: 'a', pos: { x: 1 } }],
    [
      ['mindmapclick', { type: 'node' }],
      ['nodeClicked', { x: 1 }],
      ['nodeClick', { x: 1 }],
    ],
  ],
  [
    'a link',
    'linkClicked',
    [{ data: { id: 'a', relatedUrl: { type: 'note', url: 'u', title: 't' } } }],
    [['openNodeLink', { type: 'note', href: 'u', url: 'u' }]],
  ],
  ['a message without a name', 'notify', [{ info: 'x' }], [['', { info: 'x' }]]],
  ['a named message', 'notify', [{ name: 'aiClientDisabled' }], [['aiClientDisabled', {}]]],
])('%s reaches the host', async (_, event, args, expected) => {
  await open();
  sent = [];
  FakeCore.last.bus.dispatch(event, ...args);
  expect(sent).toEqual(expected);
});

test('a resource goes with the last node that shows it', async () => {
  const image = (id: string) => ({ id, relatedImage: { hash: 'h' } });
  const children = [image('a'), image('b')];
  await open({ rte: { vqml: vqml({ children }), resources: [{ hash: 'h', guid: 'g' }] } });
  const core = FakeCore.last;
  const remove = () => core.bus.dispatch('deleteImage', { data: { id: 'a', hash: 'h' } });
  // Node b still shows the picture, so the core takes it from a while the host is asked to delete
  // nothing.
  remove();
  expect(names()).not.toContain('deleteImage');
  expect(core.calls).toContainEqual(['handleNodeImageDelete', 'a']);
  // The fake core just notes the deletion, so b is taken out by hand. Node a still holds the
  // image, and must not count as another user of it.
  core.data = { id: '1', children: [image('a')] };
  remove();
  expect(sent.at(-1)).toEqual(['deleteImage', { resourceGuid: 'g' }]);
});

test('a picture that somebody else has put in since can be deleted, too', async () => {
  await open();
  sent = [];
  // No resource with this hash was ever given to the page, so it has no guid to send: the node
  // loses its image and the host hears nothing.
  FakeCore.last.bus.dispatch('deleteImage', { data: { id: 'a', hash: 'theirs' } });
  expect(FakeCore.last.calls).toContainEqual(['handleNodeImageDelete', 'a']);
  expect(sent).toEqual([]);
});

test('the other view gets the tree as it is now, and is followed', async () => {
  const page = await open();
  const before = FakeCore.last;
  before.bus.dispatch('changeMode', 'mindmap');
  // A switch is told a turn later.
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(names()).not.toContain('modeChanged');
  // Changed after the setup, so the outline must start from the old core's tree and not from the
  // one in the configs.
  before.data = { id: '1', name: 'changed' };
  before.bus.dispatch('changeMode', 'outline');
  await vi.waitFor(() => expect(FakeCore.last).not.toBe(before));
  expect(before.calls).toContainEqual(['cleanup']);
  expect([page.mode, FakeCore.last.data]).toEqual(['outline', { id: '1', name: 'changed', mode: 'outline' }]);
  await vi.waitFor(() => expect(FakeCore.last.bus.size('updated')).toBe(1));
});

test.each(['as the view changes', 'while the other view loads'])(
  'a newer tree that comes %s is shown there, with what the host has not been given yet',
  async moment => {
    const children = (...names: string[]) => ({ children: names.map(name => ({ id: name[0], name })) });
    const page = await open({ rte: { vqml: vqml(children('a', 'b')) } });
    const before = FakeCore.last;
    before.change(children('a1', 'b'));
    const send = () => page.execCommand('content', { content: vqml(children('a', 'b2')) });
    host.noteEditor.handlePageEvent = (name: string) => {
      // Sent directly, the tree arrives in the middle of the switch; as a microtask it arrives
      // after the switch has gone on to load the other core. In both cases a1 from here and b2
      // from the host must meet.
      if (name === 'modeChanged') moment === 'as the view changes' ? send() : queueMicrotask(send);
    };
    before.bus.dispatch('changeMode', 'outline');
    await expect.poll(() => FakeCore.last !== before && FakeCore.last.bus.size('updated')).toBe(1);
    expect(FakeCore.last.data.children!.map(({ name }) => name)).toEqual(['a1', 'b2']);
    expect(page.queryCommandState('rte.changes')).toBe(true);
  },
);

test('a host that answers whatever it is told with another note has that one on the page', async () => {
  const nameOfTree = (page: MindMapPage) => page.getTree()?.name;
  /** Opens a note and shows it as an outline. The host answers the first notification of that name. */
  const use = async (answered?: string) => {
    sent = [];
    const page = new MindMapPage({ mindmap: load, outline: load });
    let isAnswered = false;
    host.noteEditor.handlePageEvent = (name: string) => {
      sent.push([name, {}]);
      // The setup in the answer sends notifications too. Without the flag the host would answer
      // those in turn, without end.
      if (name !== answered || isAnswered) return;
      isAnswered = true;
      page.setup({ rte: { vqml: vqml({ name: 'another' }) } });
    };
    page.setup({ rte: { vqml: vqml({}) } });
    await expect.poll(() => nameOfTree(page)).toBeTruthy();
    FakeCore.last.bus.dispatch('changeMode', 'outline');
    await expect
      .poll(() => [names().includes('modeChanged'), nameOfTree(page)])
      .toEqual([true, expect.anything()]);
    return nameOfTree(page);
  };
  expect(await use()).toBe('root');
  const told = new Set(names());
  expect(told).toContain('modeChanged');
  // The names come from the first run, which has no answer, so a notification added to this path
  // later is tested as well. The name is passed along as the message of a failure.
  for (const name of told) expect(await use(name), name).toBe('another');
});

test('a core that arrives after cleanup stays unused', async () => {
  const page = new MindMapPage({ mindmap: load });
  page.setup({});
  page.cleanup();
  // Gives the page's own wait for the loader time to finish. By then `cleanup` has dropped what
  // was coming, so `showTree` returns before it makes a core.
  await load();
  expect([FakeCore.last, page.editorDelegator]).toEqual([undefined, undefined]);
});
