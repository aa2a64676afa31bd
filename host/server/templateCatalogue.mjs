/*
 * Answers a template service's requests from sample data. `templateCatalogue` first looks in
 * `files`, for addresses that give a note, picture or search page, and otherwise takes the last
 * part of the path as a method in `replies`. Method replies are built as plain objects, encoded by
 * `message` and wrapped by `frame`. The records they hold point back to addresses in `files`, so
 * the numbers in those addresses must mean the same on both sides.
 */
import { createHash } from 'node:crypto';
import { BinaryWriter } from '@bufbuild/protobuf/wire';
import { banner, landscape, seriesIcon, thumbnail } from './templatePictures.mjs';
import { sampleBanners, sampleSeries, sampleTemplates, suggested } from './templateSamples.mjs';

/** Stands where the service's template catalogue does. It speaks gRPC-web, in messages of few fields. */

const signature = 'sample';
const libraryPages = 5;
const picture = landscape();
const pictureHash = createHash('md5').update(picture).digest('hex');

/**
 * The position is found by identity, so this needs the very object from `sampleTemplates`: the
 * first gets 101, while a copy would get 100. Reordering the samples changes their ids.
 */
const idOf = template => 101 + sampleTemplates.indexOf(template);
const notesOf = ({ notes = [], notebooks = [] }) => [...notes, ...notebooks.flatMap(book => book.notes)];
/**
 * A note's place in this list is its number in `/notes/<number>`, both where `record` writes the
 * address and where `files.notes` answers it.
 */
const allNotes = sampleTemplates.flatMap(notesOf);

function exportFile({ title, headings, hasPicture }, base) {
  // The note refers to its picture by MD5 hash, and the resource names the same hash, so the two
  // must come from the same bytes.
  const media = hasPicture ? `<div><vq-media type="image/png" hash="${pictureHash}"/></div>` : '';
  const body = media + headings.map(heading => `<h2>${heading}</h2><div><br/></div>`).join('');
  const resource = `<resource><mime>image/png</mime><resource-attributes><file-name>hash:${pictureHash}:name:hills.png:size:${picture.length}</file-name><source-url>${base}/resources/hills?v=1</source-url></resource-attributes></resource>`;
  return `<?xml version="1.0"?><vq-export><note><title>${title}</title><content><![CDATA[<?xml version="1.0"?><vq-note>${body}</vq-note>]]></content><note-attributes><source>web</source></note-attributes>${hasPicture ? resource : ''}</note></vq-export>`;
}

function record(template, base) {
  // The notes and notebooks are taken out of `shown`, because they go into `construction` instead,
  // as JSON text inside the record and with addresses in place of their content.
  const { notes, notebooks, badge = 'BADGE_NO', ...shown } = template;
  const reference = (note, order) => {
    const number = allNotes.indexOf(note);
    return {
      noteid: `sample-${number}`,
      version: 2,
      title: note.title,
      order,
      noteurl: `${base}/notes/${number}`,
    };
  };
  const thumbnailUrl = `${base}/thumbnails/${idOf(template)}?v=1`;
  return {
    ...shown,
    templateId: idOf(template),
    state: 'PRODUCTION',
    badge,
    thumbnailUrl,
    previewImage: thumbnailUrl,
    construction: JSON.stringify({
      notes: notes?.map(reference),
      notebooks: notebooks?.map((book, order) => ({ ...book, order, notes: book.notes.map(reference) })),
    }),
  };
}

const seriesRecords = base =>
  sampleSeries.map(({ name, type = 1, subseries }, order) => ({
    ...{ seriesId: order + 1, name, type, order },
    iconUrl: `${base}/icons/${order}`,
    subseriesInfo: subseries.map(({ templates, ...entry }, place) => ({
      ...entry,
      seriesId: 10 * (order + 1) + place,
      order: place,
      templates: templates?.map(template => ({ templateId: idOf(template) })),
    })),
  }));

/** Its fields by their numbers: numbers, texts, messages, and lists of messages. */
function message(fields) {
  const writer = new BinaryWriter();
  // `flat` lets a single value and a list take the same path: a list writes its field once for
  // each entry, and an empty one writes nothing.
  for (const [number, given] of Object.entries(fields))
    for (const value of [given].flat()) {
      // Numbers have wire type 0, a varint; texts and nested messages have type 2, with their
      // length in front. So `{ 1: 'a', 2: 1 }` becomes the bytes 0a 01 61 10 01.
      if (typeof value === 'number') writer.tag(Number(number), 0).int32(value);
      else
        writer.tag(Number(number), 2).bytes(typeof value === 'string' ? Buffer.from(value) : message(value));
    }
  return writer.finish();
}

/** What each method's reply holds after its status. */
const replies = {
  GetAllSeriesV2: base => ({ 1: JSON.stringify(seriesRecords(base)), 2: 1 }),
  GetIncrementalTemplatesV3: base => ({
    1: JSON.stringify(sampleTemplates.map(template => record(template, base))),
    2: 1,
  }),
  GetRecommendTemplates: base => JSON.stringify(suggested.map(template => record(template, base))),
  GetBanners: base =>
    sampleBanners.map(([, template], i) => ({
      3: 1,
      4: String(idOf(template)),
      7: `${base}/banners/${i}?v=1`,
    })),
  // Made-up figures that fall with the order of the samples: 48200 for the first, 14835 for the
  // second.
  GetTemplateStatistics: () =>
    sampleTemplates.map((template, i) => ({ 1: idOf(template), 2: Math.round(48_200 / (i + 1) ** 1.7) })),
  GetSig: () => signature,
};

/**
 * A gRPC-web frame is one flag byte, the length in four bytes with the highest first, then the
 * data. Flag 0 marks a message and 128 the trailers.
 */
function frame(flag, data) {
  const head = Buffer.alloc(5);
  head[0] = flag;
  head.writeUInt32BE(data.length, 1);
  return Buffer.concat([head, data]);
}

function libraryPage(search, base) {
  const [size, page] = ['rn', 'pn'].map(name => Number(search.get(name)));
  // Pages count from 0 and the fifth is the last with entries: with `rn=10` and `pn=2` the
  // examples are numbered 21 to 30, and with `pn=5` the list is empty, which ends the paging.
  // Without `rn` it is empty too.
  const list = Array.from({ length: page < libraryPages ? Math.min(size, 50) : 0 }, (_, i) => {
    const number = page * size + i + 1;
    return {
      docId: `${search.get('query')}-${number}`,
      title: `${search.get('query')}, example ${number}`,
      cover: `${base}/covers/${number}`,
      url: `${base}/covers/${number}`,
    };
  });
  return JSON.stringify({ data: { list } });
}

const drawn = drawing => ['image/svg+xml', drawing];

/**
 * Each entry gets the number from the path, the base address and the query. Any falsy result, as
 * for a number that isn't there, becomes null in `templateCatalogue`.
 */
const files = {
  notes: (number, base) =>
    allNotes[number] && ['text/xml; charset=utf-8', exportFile(allNotes[number], base)],
  // The picture is given only with the signature that `GetSig` hands out; the address in an
  // exported note doesn't carry it, so the client has to add it.
  resources: (_number, _base, search) => search.get('sig') === signature && ['image/png', picture],
  thumbnails(id) {
    const template = sampleTemplates.find(entry => idOf(entry) === id);
    return template && drawn(thumbnail(id, template.title, notesOf(template)[0].headings));
  },
  banners: number => sampleBanners[number] && drawn(banner(number, sampleBanners[number][0])),
  icons: number => drawn(seriesIcon(number)),
  covers: number => drawn(thumbnail(number, `Example ${number}`, ['Summary', 'Findings', 'Appendix'])),
  baidulibrary: (_number, base, search) => ['application/json', libraryPage(search, base)],
};

/** [content type, body], or null for what isn't there. */
export function templateCatalogue(path, address, search = new URLSearchParams()) {
  const base = `${address}/third/advanced-template`;
  // `hasOwn` keeps a path such as `constructor` from finding what objects inherit. A path without
  // a number gives NaN, which finds no note or banner.
  if (Object.hasOwn(files, path[0])) return files[path[0]](Number(path[1]), base, search) || null;
  const method = path.at(-1);
  // A method without an entry in `replies` gets an empty message, still with the status for
  // success in the trailers.
  const reply = message(Object.hasOwn(replies, method) ? { 3: replies[method](base) } : {});
  return [
    'application/grpc-web+proto',
    Buffer.concat([frame(0, reply), frame(128, Buffer.from('grpc-status: 0\r\n'))]),
  ];
}
