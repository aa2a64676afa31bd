/** What the bottom sheet of a phone can show. */
export const MobileComponentKeys = {
  mobileDateTimeComponent: 'mobileDateTimeComponent',
  mobileContactComponent: 'mobileContactComponent',
  mobileSliderGroupComponent: 'mobileSliderGroupComponent',
  mobileTablePopupComponent: 'mobileTablePopupComponent',
  mobileMenusComponent: 'mobileMenusComponent',
  mobileSelectComponent: 'mobileSelectComponent',
} as const;

export type MobileComponentKey = keyof typeof MobileComponentKeys;
