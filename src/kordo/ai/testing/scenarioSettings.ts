/** What the app sets of the assistant: one scenario of each kind. */
export const scenarioSettings = {
  defaultScenarioName: 'free',
  suggestedQuestionScenarioName: 'follow-up',
  scenario: {
    free: { type: 3 },
    outline: { type: 3, 'en-text': 'Outline' },
    shorten: { type: 1, 'en-text': 'Make shorter' },
    tone: { type: 2, 'en-text': 'Tone', options: [{ 'en-text': 'Kind', tone: 'kind' }] },
  },
  adjust: [{ scenarioName: 'shorten' }, { scenarioName: 'unknown' }, { scenarioName: 'tone' }],
};
