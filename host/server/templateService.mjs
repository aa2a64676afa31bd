/*
 * Keeps note templates in an array in memory and answers requests given as method, path parts and
 * body text. A request is first looked up by its method and first path part among the fixed
 * answers; otherwise that part is taken as a template's guid and the method picks a change. Both
 * work on the same array, so a change shows in the next answer.
 */
import { randomUUID } from 'node:crypto';

/** Stands where the template service does: templates live as long as the server runs. */

const note = body => `<?xml version="1.0"?><vq-note>${body}</vq-note>`;
const block = (name, text) => `<${name}>${text}</${name}>`;

/** Whom the gallery of the host app is set up for. */
const owner = 1;

const samples = [
  [
    'Meeting notes',
    block('h1', 'Meeting') +
      block('div', 'Date: ') +
      block('div', 'Who is here: ') +
      block('h2', 'What we decided') +
      '<ul><li><div>…</div></li></ul>',
  ],
  [
    'Weekly plan',
    ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday']
      .map(day => `${block('h2', day)}<div><vq-todo checked="false"/>…</div>`)
      .join(''),
  ],
  ['读书笔记', block('h1', '书名') + block('div', '作者：') + block('h2', '摘录') + block('div', '……')],
];

export function createTemplateService(readNote) {
  const templates = samples.map(([description, body], i) => ({
    guid: `${i}0000000-0000-4000-8000-000000000000`,
    description,
    content: note(body),
    created_ts: new Date(2026, i, 1 + 7 * i).toISOString(),
    created_by_id: owner,
  }));
  // Lists carry everything but the content, which is fetched by itself through `GET content`.
  const shown = ({ content: _content, ...template }) => template;
  const find = guid => templates.find(template => template.guid === guid);

  const answers = {
    'GET metadata': () => templates.map(shown),
    'GET public': () => [],
    'GET content': ([guid]) => find(guid)?.content ?? null,
    'GET -': ([text]) => templates.filter(({ description }) => description.includes(text)).map(shown),
    'POST stat': () => ({}),
  };
  const changes = {
    GET: guid => find(guid) && { templates: [shown(find(guid))] },
    // Takes the content from an existing note through `readNote`, so the list changes only once
    // that has succeeded.
    async POST(_, { templateDescription, noteGUID }) {
      const { vqml } = await readNote(noteGUID);
      const created = {
        guid: randomUUID(),
        description: templateDescription,
        content: vqml,
        created_by_id: owner,
      };
      // The newest goes to the front, which is why `templates[0]` on the next line is the one just
      // made.
      templates.unshift({ ...created, created_ts: new Date().toISOString() });
      return [shown(templates[0])];
    },
    PUT(guid, { templateDescription }) {
      const template = find(guid);
      return template && [shown(Object.assign(template, { description: templateDescription }))];
    },
    DELETE(guid) {
      // An unknown guid gives -1, and `splice(-1, 1)` would remove the last template; the answer
      // is 'OK' either way.
      const place = templates.indexOf(find(guid));
      if (place >= 0) templates.splice(place, 1);
      return 'OK';
    },
  };

  /** The answer as text, or null for what isn't there. */
  return async (method, path, body) => {
    const [first, ...rest] = path;
    const own = answers[`${method} ${first}`];
    const answer = own ? own(rest) : await changes[method]?.(first, body.length ? JSON.parse(body) : {});
    // Text goes out without JSON quotes. An empty list is truthy and becomes `[]`, not null.
    return typeof answer === 'string' ? answer : answer ? JSON.stringify(answer) : null;
  };
}
