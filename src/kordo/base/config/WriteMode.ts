/** What the AI writer takes as its input, by the `type` of a scenario in the configuration. */
export enum WriteMode {
  Override = 1,
  Rewrite = 2,
  Create = 3,
}
