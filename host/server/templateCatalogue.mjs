import { BinaryWriter } from '@bufbuild/protobuf/wire';

/** Stands where the service's template catalogue does. It speaks gRPC-web, in messages of few fields. */

const sample = (title, ...lines) => ({ title, lines });
const travel = [
  sample('Packing list', 'Tent', 'Sleeping bag', 'Map'),
  sample('Travel diary', 'Where we were', 'What we ate', 'What we’ll remember'),
];
const subseries = [
  ['Recommended', 'NOTE', [sample('Meeting minutes', 'Who is here', 'What we decided', 'Who does what')]],
  [
    'Work',
    'NOTE',
    ['Project plan', 'Job interview', 'Retrospective', 'Weekly report', 'Checklist', 'Decision', 'Memo'].map(
      title => sample(title, 'Goal', 'Steps', 'Questions'),
    ),
  ],
  ['Travel', 'NOTEBOOK', [{ title: 'Journey', notes: travel }]],
  ['Learning', 'NOTE', [sample('读书笔记', '作者', '摘录', '感想'), sample('Vocabulary', 'Word', 'Meaning')]],
];

const notes = [];
function addNote({ title, lines }, order) {
  const body = lines.map(line => `<h2>${line}</h2><div><br/></div>`).join('');
  notes.push(
    `<?xml version="1.0"?><vq-export><note><title>${title}</title><content><![CDATA[<?xml version="1.0"?><vq-note>${body}</vq-note>]]></content><note-attributes><source>web</source></note-attributes></note></vq-export>`,
  );
  return { noteid: `sample-${notes.length}`, version: 1, title, order, noteurl: `notes/${notes.length}` };
}

const templates = [];
function addTemplate({ title, notes: inside, lines }, templateType, badge) {
  const construction = inside
    ? { notebooks: [{ bookName: title, order: 0, notes: inside.map(addNote) }] }
    : { notes: [addNote({ title, lines }, 0)] };
  templates.push({
    templateId: templates.length + 1,
    state: 'PRODUCTION',
    title,
    templateType,
    badge,
    construction,
  });
  return { templateId: templates.length };
}
const entries = subseries.map(([name, type, list], i) => ({
  seriesId: 11 + i,
  name,
  order: i,
  isRecommend: i === 0,
  templates: list.map((template, j) => addTemplate(template, type, j === 0 ? 'HOT' : 'BADGE_NO')),
}));
const series = [
  { seriesId: 1, name: 'For you', type: 1, order: 0, subseriesInfo: entries },
  ...entries.slice(1).map((entry, i) => ({
    seriesId: 2 + i,
    name: entry.name,
    type: 1,
    order: 1 + i,
    subseriesInfo: [{ ...entry, seriesId: 21 + i }],
  })),
];

const message = (...texts) => {
  const writer = new BinaryWriter();
  texts.forEach((value, i) => {
    if (typeof value === 'string') writer.tag(i + 1, 2).string(value);
    else if (value) writer.tag(i + 1, 2).bytes(value);
  });
  return writer.finish();
};
const result = list => message(null, null, message(JSON.stringify(list)));

const answers = {
  GetAllSeriesV2: () => result(series),
  GetIncrementalTemplatesV3(address) {
    const located = note => ({ ...note, noteurl: `${address}/third/advanced-template/${note.noteurl}?a=1` });
    return result(
      templates.map(({ construction: { notes: single, notebooks }, ...template }) => ({
        ...template,
        construction: JSON.stringify({
          notes: single?.map(located),
          notebooks: notebooks?.map(book => ({ ...book, notes: book.notes.map(located) })),
        }),
      })),
    );
  },
  GetSig: () => message(null, null, 'sample'),
};

function frame(flag, data) {
  const head = Buffer.alloc(5);
  head[0] = flag;
  head.writeUInt32BE(data.length, 1);
  return Buffer.concat([head, data]);
}

/** [content type, body], or null for what isn't there. */
export function templateCatalogue(path, address) {
  if (path[0] === 'notes') return notes[path[1] - 1] ? ['text/xml; charset=utf-8', notes[path[1] - 1]] : null;
  const answer = answers[path.at(-1)]?.(address) ?? new Uint8Array();
  return [
    'application/grpc-web+proto',
    Buffer.concat([frame(0, answer), frame(128, Buffer.from('grpc-status: 0\r\n'))]),
  ];
}
