/*
 * Puts the boxes of all features into one schema, then sends sample blocks through the code that
 * has to know them. Block types go through the Word and BlockNote exports; boxes also go through
 * storage, the clipboard, their command, their plugin and their texts. Schema and registration
 * stand at the top level because the test tables below are built from them while the tests are
 * still being collected. The last test registers anew with one box left out.
 */
import type { Node, Slice } from 'prosemirror-model';
import { EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { describe, expect, test } from 'vitest';
import { registerBoxKinds } from '../../base/blocks/boxKinds';
import { textKinds } from '../../base/blocks/textKinds';
import { editorConfig } from '../../base/config/editorConfig';
import { pluginsOf } from '../../base/editor/EditorFeature';
import { en } from '../../base/l10n/strings/en';
import { zh_CN } from '../../base/l10n/strings/zh_CN';
import { createSchema } from '../../base/schema/createSchema';
import { hasRole } from '../../base/schema/nodeRoles';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { ClipboardParser } from '../../clipboard/ClipboardParser';
import { ClipboardSerializer } from '../../clipboard/ClipboardSerializer';
import { BlockNoteWriter } from '../../export/blockNote/BlockNoteWriter';
import { wordExport } from '../../export/word/wordExport';
import { featureBoxes } from './features';

editorConfig.init({ env: { client: 'mac' }, rte: {}, user: {} } as never);
const schema = createSchema();
registerBoxKinds(schema, featureBoxes);

const types = Object.values(schema.nodes).filter(
  type => !type.isText && !hasRole(type, 'note', 'row', 'cell'),
);

test.each(types.map(type => [type.name, type] as const))('both exports know %s', (_, type) => {
  // ProseMirror throws when an attribute without a default gets no value, so each of these is
  // given an empty string; the others keep their defaults.
  const required = Object.entries(type.spec.attrs ?? {}).filter(([, attr]) => !('default' in attr));
  const node = type.createAndFill(Object.fromEntries(required.map(([name]) => [name, ''])))!;
  expect(() => wordExport(schema.nodes.doc.create(null, node))).not.toThrow();
  expect(() => new BlockNoteWriter('mac').write(node, 0, 1)).not.toThrow();
});

describe.each(featureBoxes)('a $type', kind => {
  const { type, title, insert, command } = kind;
  const { doc, p, [type]: box } = schema.nodes;
  const line = p.create(null, schema.text('Inside'));
  const note = doc.create(null, box.create(null, line));
  // Names the first top-level block that has text, so empty blocks around it don't count. A box
  // that was lost on the way, leaving just its line, would give "p" here and not the box's type.
  const holderOfText = ({ content }: Node | Slice) =>
    content.content.find(block => block.textContent)?.type.name;

  test('comes back from its stored form', () => {
    expect(holderOfText(generateNoteDoc(getVQML(note, schema), schema, { resources: [] }))).toBe(type);
  });

  test('comes back from its copied form', () => {
    const copied = ClipboardSerializer.fromSchema(schema).serializeFragment(note.content);
    expect(holderOfText(ClipboardParser.fromSchema(schema).parseSlice(copied))).toBe(type);
  });

  test('is what its command makes', () => {
    const plain = doc.create(null, line);
    // "Inside" has six letters and its paragraph a size of 8, so 1 to 7 selects the whole text.
    let state = EditorState.create({
      doc: plain,
      selection: TextSelection.create(plain, 1, line.nodeSize - 1),
    });
    const dispatch = (tr: Transaction) => {
      state = state.apply(tr);
    };
    command.execCommand?.({ state, dispatch, view: { focus() {} } } as never);
    expect(holderOfText(state.doc)).toBe(type);
  });

  test('has its view and its keys', () => {
    const [{ props }] = pluginsOf({ boxes: [kind] });
    expect([props.nodeViews?.[type], props.handleKeyDown]).not.toContain(undefined);
  });

  test('has its texts', () => {
    // A box without an entry in the block menu fails here already, as there is nothing to
    // destructure.
    const { menuText } = textKinds.blockMenu().find(({ name }) => name === type)!;
    const missing = (texts: object) =>
      [title, menuText, insert.hint ?? title].filter(key => !Object.hasOwn(texts, key));
    expect({ en: missing(en), zh_CN: missing(zh_CN) }).toEqual({ en: [], zh_CN: [] });
  });
});

test('a box that no feature brings stops the editor from starting', () => {
  // The message has to contain the type of the box that was left out.
  expect(() => registerBoxKinds(schema, featureBoxes.slice(1))).toThrow(featureBoxes[0].type);
});
