/**
 * Defines the ids of the tabs, which a page's link can carry as `tab` too, and gives each a dotted
 * text key as its label.
 */
export type Tab = 'scene-templates' | 'my-templates' | 'team-templates';

export const navTabs: { id: Tab; label: string }[] = [
  { id: 'scene-templates', label: 'Navbar.scene.templates' },
  { id: 'my-templates', label: 'Navbar.my.templates' },
  { id: 'team-templates', label: 'Navbar.team.templates' },
];

/** The tab beside the catalogue's. */
export const ownTab = (isTeam: boolean): Tab => (isTeam ? 'team-templates' : 'my-templates');
