/** One switch that code in different places shares. */
export const featureSwitch = {
  enabled: true,
  enable(): void {
    featureSwitch.enabled = true;
  },
  disable(): void {
    featureSwitch.enabled = false;
  },
};
