/*
 * Builds the fixed configuration of the writing assistant. Scenarios are keyed by name, and the
 * two default names as well as the lists `adjust`, `placeholder` and `placeholderMore` refer to
 * them by these keys. They are plain strings, so whoever renames or removes a scenario must change
 * those places, too.
 */
import { type AIConfig, WriteMode } from '../../src/kordo/base/config/AIConfig';

/**
 * Derives `needContent` from the type: 'outline', a Create, gets false, while 'polish', a Rewrite,
 * and 'summarize', an Override, get true. `more` is spread last, so it can add a field such as
 * `options`, and would also replace one that is set here.
 */
const scenario = (type: WriteMode, text: string, english: string, more: object = {}) => ({
  type,
  text,
  'en-text': english,
  needContent: type !== WriteMode.Create,
  ...more,
});

/**
 * Puts the setting that a choice carries, such as `{ language: 'fr' }`, beside its two labels, on
 * the same level.
 */
const option = (text: string, english: string, fields: object) => ({ text, 'en-text': english, ...fields });

/** What the writing assistant offers here; in the service the app fetches this. */
export const aiConfig: AIConfig = {
  clientEnabled: true,
  helpMeWriteEnabled: true,
  helpMeReadEnabled: false,
  aiPPTEnabled: false,
  defaultScenarioName: 'free-prompt',
  suggestedQuestionScenarioName: 'follow-up',
  scenario: {
    'free-prompt': scenario(WriteMode.Create, '自由提问', 'Free prompt'),
    'follow-up': scenario(WriteMode.Create, '追问', 'Follow-up'),
    outline: scenario(WriteMode.Create, '写大纲', 'Write an outline'),
    article: scenario(WriteMode.Create, '写文章', 'Write an article'),
    brainstorm: scenario(WriteMode.Create, '头脑风暴', 'Brainstorm ideas'),
    'todo-list': scenario(WriteMode.Create, '列待办', 'List to-dos'),
    'continue-writing': scenario(WriteMode.Override, '续写', 'Continue writing'),
    summarize: scenario(WriteMode.Override, '总结', 'Summarize'),
    polish: scenario(WriteMode.Rewrite, '润色', 'Improve writing'),
    shorten: scenario(WriteMode.Rewrite, '缩短', 'Make shorter'),
    translate: scenario(WriteMode.Rewrite, '翻译', 'Translate', {
      options: [
        option('英语', 'English', { language: 'en' }),
        option('中文', 'Chinese', { language: 'zh' }),
        option('法语', 'French', { language: 'fr' }),
      ],
    }),
    'change-tone': scenario(WriteMode.Rewrite, '改变语气', 'Change tone', {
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
