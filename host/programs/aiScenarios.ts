enum Mode {
  Override = 1,
  Rewrite = 2,
  Create = 3,
}

const scenario = (type: Mode, text: string, english: string, more: object = {}) => ({
  type,
  text,
  'en-text': english,
  needContent: type !== Mode.Create,
  ...more,
});

const option = (text: string, english: string, fields: object) => ({ text, 'en-text': english, ...fields });

/** What the writing assistant offers here; in the service the app fetches this. */
export const aiConfig = {
  clientEnabled: true,
  helpMeWriteEnabled: true,
  helpMeReadEnabled: false,
  aiPPTEnabled: false,
  defaultScenarioName: 'free-prompt',
  suggestedQuestionScenarioName: 'follow-up',
  scenario: {
    'free-prompt': scenario(Mode.Create, '自由提问', 'Free prompt'),
    'follow-up': scenario(Mode.Create, '追问', 'Follow-up'),
    outline: scenario(Mode.Create, '写大纲', 'Write an outline'),
    article: scenario(Mode.Create, '写文章', 'Write an article'),
    brainstorm: scenario(Mode.Create, '头脑风暴', 'Brainstorm ideas'),
    'todo-list': scenario(Mode.Create, '列待办', 'List to-dos'),
    'continue-writing': scenario(Mode.Override, '续写', 'Continue writing'),
    summarize: scenario(Mode.Override, '总结', 'Summarize'),
    polish: scenario(Mode.Rewrite, '润色', 'Improve writing'),
    shorten: scenario(Mode.Rewrite, '缩短', 'Make shorter'),
    translate: scenario(Mode.Rewrite, '翻译', 'Translate', {
      options: [
        option('英语', 'English', { language: 'en' }),
        option('中文', 'Chinese', { language: 'zh' }),
        option('法语', 'French', { language: 'fr' }),
      ],
    }),
    'change-tone': scenario(Mode.Rewrite, '改变语气', 'Change tone', {
      options: [
        option('专业', 'Professional', { tone: 'professional' }),
        option('友好', 'Friendly', { tone: 'friendly' }),
      ],
    }),
  },
  adjust: ['polish', 'shorten', 'translate', 'change-tone'].map(scenarioName => ({ scenarioName })),
  placeholder: ['outline', 'article', 'brainstorm', 'todo-list'].map(scenarioName => ({ scenarioName })),
  placeholderMore: [
    { text: '写作', 'en-text': 'Write', scenarios: ['outline', 'article', 'brainstorm', 'todo-list'] },
    { text: '修改', 'en-text': 'Edit', scenarios: ['polish', 'shorten', 'translate', 'change-tone'] },
  ],
};
