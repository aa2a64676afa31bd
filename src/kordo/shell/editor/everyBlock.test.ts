import { expect, test } from 'vitest';
import { registerBoxKinds } from '../../base/blocks/boxKinds';
import { textKinds } from '../../base/blocks/textKinds';
import { editorConfig } from '../../base/config/editorConfig';
import { en } from '../../base/l10n/strings/en';
import { zh_CN } from '../../base/l10n/strings/zh_CN';
import { createSchema } from '../../base/schema/createSchema';
import { hasRole } from '../../base/schema/nodeRoles';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { BlockNoteWriter } from '../../commands/export/blockNote/BlockNoteWriter';
import { wordExport } from '../../commands/export/word/exportWordCommand';
import { featureBoxes } from './features';

editorConfig.init({ env: { client: 'mac' }, rte: {}, user: {} } as never);
const schema = createSchema();
registerBoxKinds(schema, featureBoxes);

const types = Object.values(schema.nodes).filter(
  type => !type.isText && !hasRole(type, 'note', 'row', 'cell'),
);

test.each(types.map(type => [type.name, type] as const))('both exports know %s', (_, type) => {
  const required = Object.entries(type.spec.attrs ?? {}).filter(([, attr]) => !('default' in attr));
  const node = type.createAndFill(Object.fromEntries(required.map(([name]) => [name, ''])))!;
  expect(() => wordExport(schema.nodes.doc.create(null, node))).not.toThrow();
  expect(() => new BlockNoteWriter('mac', () => undefined).write(node, 0, 1)).not.toThrow();
});

test.each(featureBoxes)(
  'a $type comes back from its stored form, and has its texts',
  ({ type, title, insert }) => {
    const { doc, p, [type]: box } = schema.nodes;
    const note = doc.create(null, box.create(null, p.create(null, schema.text('Inside'))));
    const read = generateNoteDoc(getVQML(note, schema), schema, { resources: [] });
    expect(read.children.find(block => block.textContent)?.type.name).toBe(type);
    const { menuText } = textKinds.blockMenu().find(({ name }) => name === type)!;
    for (const texts of [en, zh_CN])
      expect(Object.keys(texts)).toEqual(expect.arrayContaining([title, menuText, insert.hint ?? title]));
  },
);

test('a box that no feature brings stops the editor from starting', () => {
  expect(() => registerBoxKinds(schema, featureBoxes.slice(1))).toThrow(featureBoxes[0].type);
});
