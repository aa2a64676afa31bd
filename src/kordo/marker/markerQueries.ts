/*
 * Answers what selectionInMarkers finds in the current selection for either kind of marked text,
 * without changing the document.
 */
import type { CommandModule } from '../base/commands/commandModule';
import { selectionInMarkers } from '../base/schema/markerGroupFinder';

export const bookFragmentCommand: CommandModule = {
  queryCommandValue: ({ state: { selection } }) => selectionInMarkers(selection, 'bookFragment'),
};

export const userExperienceCommand: CommandModule = {
  queryCommandValue: ({ state: { selection } }) => selectionInMarkers(selection, 'userExperience'),
};
