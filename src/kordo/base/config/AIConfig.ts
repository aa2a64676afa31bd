/** The name of a thing in the configuration, in both languages. */
export interface Named {
  text?: string;
  'en-text'?: string;
}

export interface AIScenario extends Named {
  type?: WriteMode;
  icon?: string;
  options?: (Named & Record<string, unknown>)[];
  needContent?: boolean;
  /** A switch of the configuration that the scenario needs, on the desktop. */
  toggle?: string;
}

export interface ListedScenario extends Named {
  scenarioName: string;
  /** What analytics calls it. */
  eventLabel?: string;
}

/** What the host says of the writing assistant. */
export interface AIConfig {
  clientEnabled?: boolean;
  helpMeReadEnabled?: boolean;
  helpMeWriteEnabled?: boolean;
  aiFormat?: boolean;
  aiPPTEnabled?: boolean;
  /** Milliseconds between two pieces of an answer that is being written. */
  writingInterval?: number;
  notice?: string;
  defaultScenarioName?: string;
  suggestedQuestionScenarioName?: string;
  scenario?: Record<string, AIScenario>;
  /** What is offered for an answer. */
  adjust?: ListedScenario[];
  /** What an empty note offers. */
  placeholder?: ListedScenario[];
  placeholderV2?: ListedScenario[];
  placeholderMore?: unknown;
}

/** What the AI writer takes as its input, by the `type` of a scenario in the configuration. */
export enum WriteMode {
  Override = 1,
  Rewrite = 2,
  Create = 3,
}
