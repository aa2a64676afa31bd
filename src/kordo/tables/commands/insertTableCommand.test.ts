import { expect, test } from 'vitest';
import { openNote, p } from '../../base/testing/noteView';
import { tablesFeature } from '../tablesFeature';

test.each(['a|b', '|ab', 'ab|', '|'])('a table in "%s" takes the caret into its first cell', text => {
  const view = openNote([tablesFeature], [p(text), p('c')]);
  const { execCommand } = tablesFeature.commands!.inserttable!;
  execCommand!('inserttable', { rows: 1, columns: 2 }, view.state, view.dispatch, view);
  expect(view.state.selection.$from.node(-1)).toBe(
    view.state.doc.children.find(isTable)?.firstChild?.firstChild,
  );
});

const isTable = ({ type }: { type: { name: string } }) => type.name === 'table';
