/*
 * Checks the behaviour of block views and their helpers, partly on plain documents and stubs,
 * partly in a real page. Small documents are built from one schema, so positions in the
 * expectations can be counted by hand: a paragraph or heading takes its text length plus two. The
 * visibility and menu tests attach elements to the page, since they depend on layout or a mounted
 * editor. Block views, menus and resources keep their state in shared stores, which outlive a
 * single test; what a test puts there is therefore taken out at its end or replaced by the next.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, Plugin } from 'prosemirror-state';
import { Mapping, Step, StepMap } from 'prosemirror-transform';
import { EditorView } from 'prosemirror-view';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { pluginKeys } from '../editor/pluginKeys';
import { ResourceManager } from '../resources/ResourceManager';
import { createSchema } from '../schema/createSchema';
import { markerSummaryCodec } from '../schema/markerSummaryCodec';
import { editorStore } from '../store/editorStore';
import { blockHandleMenuAction } from '../widgets/chrome/blockHandleMenuAction';
import { BaseNodeView } from './BaseNodeView';
import { newBlockId } from './blockId';
import { SetAttrsStep } from './SetAttrsStep';
import { VisibilityObserver } from './VisibilityObserver';

/**
 * One instance serves all tests, because ProseMirror compares node types by identity: nodes of two
 * schemas don't fit into one document.
 */
const schema = createSchema();
const { p, h } = schema.nodes;
/**
 * ProseMirror refuses text nodes without characters, so an empty line gets no child at all.
 */
const text = (content: string, attrs = {}) => p.create(attrs, content ? schema.text(content) : null);
const docOf = (...content: Node[]) => schema.topNodeType.create(null, content);

describe('SetAttrsStep', () => {
  const doc = docOf(h.create({ level: 1 }, schema.text('title')), text('one'));

  it('changes a block and leaves its text, there and back', () => {
    const step = new SetAttrsStep(0, { ...doc.firstChild!.attrs, level: 3 });
    const { doc: changed } = step.apply(doc);
    expect(changed?.firstChild?.attrs.level).toBe(3);
    expect(changed?.textContent).toBe('titleone');
    // The inverse has to be made from the document before the step, which still holds the old
    // attributes.
    expect(step.invert(doc).apply(changed!).doc?.eq(doc)).toBe(true);
  });

  it('follows its block, and goes with it', () => {
    // The heading "title" fills 0 to 7, so 7 is where the paragraph "one" starts, and it ends at
    // 12.
    const step = new SetAttrsStep(7, null);
    // Two positions inserted at 0 push the block from 7 to 9.
    expect(step.map(new Mapping([new StepMap([0, 0, 2])]))?.pos).toBe(9);
    // Deleting the five positions from 7 removes the whole paragraph, and a step without its block
    // maps to null.
    expect(step.map(new Mapping([new StepMap([7, 5, 0])]))).toBeNull();
    expect(new SetAttrsStep(99, null).apply(doc).failed).toBe('No node at given position');
  });

  it('is read back from JSON, and refuses what is none', () => {
    const step = new SetAttrsStep(7, { level: 2 });
    // Reading goes by the registered step type, so this also fails if the class isn't registered
    // under the name it writes.
    expect(Step.fromJSON(schema, step.toJSON())).toEqual(step);
    // The position is a string here: it must be refused, not converted.
    expect(() => Step.fromJSON(schema, { stepType: 'setAttrs', pos: '7' })).toThrow(
      'Invalid input for SetAttrsStep.fromJSON',
    );
  });
});

it('draws a block identifier again when it is taken', () => {
  const existing = new Set<string>();
  // Only the first question is answered falsely; after that the spy asks the real, empty set. So
  // exactly the first draw counts as taken.
  const isTaken = vi.spyOn(existing, 'has').mockReturnValueOnce(true);
  const id = newBlockId(existing);
  const [[refused], [taken]] = isTaken.mock.calls;
  expect(id).toHaveLength(11);
  expect(taken).toBe(id);
  expect(refused).not.toBe(id);
  // The set holds the accepted identifier without the test adding it, and the refused one has left
  // no trace.
  expect([...existing]).toEqual([id]);
});

it('keeps the record of a block view for as long as the view lives', () => {
  const view = {} as EditorView;
  const block = new BaseNodeView({ node: text('one'), view, getPos: () => 0, component: () => null });
  // Read anew at each call, since a record taken once could be an outdated state of the store.
  const record = () => editorStore.getState().nodeViews.byId[block.id];
  expect(record()).toMatchObject({ selected: false, contentDOM: block.contentDOM });
  expect(block.dom.className).toBe('kordo-block');
  block.selectNode();
  expect(record().selected).toBe(true);
  expect(block.update(text('two'), [])).toBe(true);
  expect(record().node.textContent).toBe('two');
  // A heading can't be shown by a paragraph's view; false makes ProseMirror build another one.
  expect(block.update(h.create(), [])).toBe(false);
  block.destroy();
  expect(record()).toBeUndefined();
  // The type would fit, so the refusal comes from the view having been destroyed.
  expect(block.update(text('three'), [])).toBe(false);
});

it('tells once when an element is first seen', async () => {
  const element = document.body.appendChild(document.createElement('div'));
  element.style.cssText = 'position: absolute; top: 5000px; height: 20px; width: 20px';
  const seen = vi.fn();
  VisibilityObserver.observe(element, seen);
  // What is inside moves with it, and is watched for good: it tells when the browser has looked.
  const inside = element.appendChild(document.createElement('div'));
  const looked = vi.fn();
  VisibilityObserver.observe(inside, looked, false);
  // An earlier test file can have scrolled the runner's page by some pixels: the very top may be out of the window.
  for (const [step, top] of ['5000px', '50px', '5000px', '50px'].entries()) {
    element.style.top = top;
    // Waiting for this report makes the next check meaningful: at step 0 it shows that the browser
    // has looked and found the element outside, not that it hasn't looked yet.
    await vi.waitFor(() => expect(looked).toHaveBeenCalledTimes(step + 1));
    // Out, in, out, in: the count goes 0, 1, 1, 1, as the second entry isn't told.
    expect(seen).toHaveBeenCalledTimes(step ? 1 : 0);
  }
  // This watch doesn't end by being told, unlike the one on the outer element.
  VisibilityObserver.unobserve(inside);
  element.remove();
});

it('tells of an element that has touched the edge of the window before it came into it', async () => {
  const element = document.body.appendChild(document.createElement('div'));
  // The upper edge lies exactly on the lower edge of the window: they touch, but no part is
  // visible.
  element.style.cssText = 'position: fixed; top: 100%; height: 20px; width: 20px';
  const seen = vi.fn();
  VisibilityObserver.observe(element, seen, true, { atOnce: true });
  // Some frames pass so that a false report would have had time to arrive.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  expect(seen).not.toHaveBeenCalled();
  element.style.top = '50px';
  await vi.waitFor(() => expect(seen).toHaveBeenCalledOnce());
  element.remove();
});

describe('blockHandleMenuAction', () => {
  let view: EditorView;
  afterEach(() => view.destroy());
  const marked = (line: string, guid: string) =>
    text(line, { summary: markerSummaryCodec.encode({ bookFragment: { guid } }) });

  // Each row gives the blocks, the position of the handle's block, then the index of the paragraph
  // with the cursor and the number of blocks afterwards. In the last row both marked lines share a
  // guid, so the new paragraph goes to index 2, not between them.
  it.each([
    ['an empty paragraph itself', [text('one'), text(''), text('two')], 5, 1, 3],
    ['a new paragraph below any other block', [text('one'), text('two')], 0, 1, 3],
    [
      'a new paragraph below a whole marked passage',
      [marked('a', 'g'), marked('b', 'g'), text('c')],
      0,
      2,
      4,
    ],
  ])('opens the insert menu in %s', (_, content, pos, index, count) => {
    // Its state is the meta of the latest transaction alone, so a later transaction without one
    // would wipe what is checked below.
    const menu = new Plugin({
      key: pluginKeys.insertMenu,
      state: { init: () => null, apply: tr => tr.getMeta(pluginKeys.insertMenu) },
    });
    view = new EditorView(document.body.appendChild(document.createElement('div')), {
      state: EditorState.create({ doc: docOf(...content), plugins: [menu] }),
    });
    expect(blockHandleMenuAction(pluginKeys.insertMenu, view, pos)).toBe(false);
    const { doc, selection } = view.state;
    expect([selection.$from.index(0), doc.childCount]).toEqual([index, count]);
    expect(selection.$from.parent.content.size).toBe(0);
    // In the first two rows the cursor is at 6, just inside the empty paragraph that starts at 5;
    // in the last it is at 7.
    expect(editorStore.getState().insertMenu).toMatchObject({ show: true, from: selection.from });
    expect(pluginKeys.insertMenu.getState(view.state)).toMatchObject({ menuOpened: true, trigger: 'button' });
  });
});

describe('ResourceManager', () => {
  afterEach(() => ResourceManager.clear());

  it('lets states only go forward, and keeps what is not said again', () => {
    const first = { hash: 'h', url: 'u', reference: 'r', filesize: 5, state: 'loaded' as const };
    ResourceManager.setResourceList([
      first,
      {
        hash: 'h',
        state: 'unloaded',
        uploadstate: 'uploaded',
        reference: 'other',
        filesize: 0,
        metaexist: false,
      },
      { hash: 'h', uploadstate: 'uploading', filename: 'name', viewAsAttachment: false },
    ]);
    // The later "unloaded" and "uploading" don't undo "loaded" and "uploaded", and the second
    // entry's reference and size of 0 don't replace the first ones. Yet false for viewAsAttachment
    // is kept as a value.
    expect(ResourceManager.getResource('h')).toEqual({
      hash: 'h',
      url: 'u',
      reference: 'r',
      filesize: 5,
      state: 'loaded',
      uploadstate: 'uploaded',
      metaexist: true,
      filename: 'name',
      viewAsAttachment: false,
    });
    // Null has to be accepted as a map without throwing.
    ResourceManager.setResourceMap(null);
    ResourceManager.clear();
    expect(ResourceManager.getResource('h')).toBeNull();
  });
});
