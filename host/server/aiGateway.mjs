/** Stands where the AI gateway of the service does: it writes what it was told to, word by word. */

const ok = data => ({ status: { code: 8200 }, data });

const texts = {
  zh: description => `## ${description.input?.slice(0, 30) || '草稿'}

这是本机的助手写的**示例**，没有离开这台电脑。

1. 先想清楚读者是谁
2. 再写一个提纲
   - 每段只说一件事
3. 最后删掉多余的话

| 步骤 | 时间 |
| --- | ---: |
| 提纲 | 10 分钟 |
| 初稿 | 30 分钟 |

> 写得短，读得快。
`,
  en: description => `## ${description.input?.slice(0, 60) || 'A draft'}

This is a **sample** from the assistant of this machine. Nothing has left it.

1. Think of who will read it
2. Write an outline
   - One idea for each paragraph
3. Take out what nobody needs

| Step | Time |
| --- | ---: |
| Outline | 10 minutes |
| Draft | 30 minutes |

> Short to write, quick to read.

\`\`\`js
const words = text.split(' ');
\`\`\`
`,
};

const questions = {
  zh: ['能再举一个例子吗？', '怎样写一个好标题？'],
  en: ['Can you give an example?', 'What makes a good title?'],
};

const decode = text => JSON.parse(Buffer.from(text, 'base64url').toString('utf8') || '{}');

/** Prompts that begin with a number are refused with that code, so that each refusal can be looked at. */
const refusalOf = ({ input = '' }) => Number(/^\s*(1004|1005|6403|8400|9999)\b/.exec(input)?.[1]);

/**
 * History and counter live in this closure: each gateway has its own, and they go with the
 * process. `delay` is the pause after each word in milliseconds.
 */
export function createAIGateway({ delay = 30 } = {}) {
  const history = [];
  let counter = 0;

  async function stream(request, response) {
    const description = decode(request.description);
    // One Chinese character in any field of the description is enough for `zh`, not just one in
    // the prompt.
    const language = /[\u4e00-\u9fcc]/.test(JSON.stringify(description)) ? 'zh' : 'en';
    const isPolish = request.scenario_name === 'prompt-optimize';
    let isOpen = true;
    response.on('close', () => {
      isOpen = false;
    });
    response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-store' });
    // The HTTP status has gone out as 200 by now, so a refusal can travel only as the `code`
    // within an event. The blank line ends the event.
    const send = (event, data = {}, code = 8200) =>
      response.write(`event: ${event}\ndata: ${JSON.stringify({ event, status: { code }, data })}\n\n`);

    const refusal = refusalOf(description);
    // An ordinary prompt gives `NaN` and passes. "1004 hello" ends here with code 1004, neither
    // counted nor kept in the history.
    if (refusal) {
      send('EXCEPTION', {}, refusal);
      response.end();
      return;
    }
    counter++;
    // Newest first. A polished prompt counts as a request but leaves no entry.
    if (!isPolish && description.input)
      history.unshift({
        guid: request.request_id,
        scenarioName: request.scenario_name.replace(/-with-question$/, ''),
        text: description.input.slice(0, 200),
      });
    const text = isPolish
      ? `${description.input}${language === 'zh' ? '，分三点说明，语气友好' : ', in three points and a friendly tone'}`
      : texts[language](description);
    // Pieces of at most 12 characters with the space before them, so that Chinese text without
    // spaces is split as well and the joined pieces keep their line breaks.
    for (const word of text.match(/\s*\S{1,12}/g) ?? []) {
      // The reader has closed the connection: no more words, questions or `DONE`.
      if (!isOpen) return;
      send('CONTENT', { text: word });
      await new Promise(resolve => setTimeout(resolve, delay));
    }
    if (!isPolish)
      for (const question of questions[language]) send('AI_GENERATE_QUESTION', { text: question });
    send('DONE');
    response.end();
  }

  const answers = {
    'user-request-counter': () => ({ counter, limit: 100, durationUnit: 'DAY' }),
    'list-history-ai-completions': () => ({ completions: history }),
    'list-customized-ai-preset': () => ({ presets: [] }),
    'list-ai-scenario-menu': () => ({ scenarios: [] }),
    'delete-history-ai-completions'({ guid }) {
      const index = history.findIndex(entry => entry.guid === guid);
      // An unknown guid gives -1, and `splice(-1, 1)` would take out the oldest entry.
      if (index >= 0) history.splice(index, 1);
    },
    feedback: () => ({}),
    'text-completion-stream/cancel': () => ({}),
  };

  /** `name` is the address after "/third/ai-gateway/". */
  return async function answer(name, body, response) {
    const request = body.length ? JSON.parse(body) : {};
    if (name === 'text-completion-stream-v2') return stream(request, response);
    // Own names only: `constructor` gets a 404 instead of a method from the prototype.
    const found = Object.hasOwn(answers, name);
    response.writeHead(found ? 200 : 404, { 'Content-Type': 'application/json' });
    // Deleting returns nothing; without `{}` the answer would have no `data` field, as JSON drops
    // `undefined`.
    response.end(JSON.stringify(found ? ok(answers[name](request) ?? {}) : {}));
  };
}
