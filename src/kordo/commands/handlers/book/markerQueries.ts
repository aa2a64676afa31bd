/*
 * Two queries that tell whether the selection is in markers of one kind, both answered by the same
 * check with a different name.
 */
import type { CommandModule } from '../../../base/commands/commandModule';
import { selectionInMarkers } from '../../tools/markers/markerGroups';

export const bookFragmentCommand: CommandModule = {
  queryCommandValue: (_name, _value, { selection }) => selectionInMarkers(selection, 'bookFragment'),
};

export const userExperienceCommand: CommandModule = {
  queryCommandValue: (_name, _value, { selection }) => selectionInMarkers(selection, 'userExperience'),
};
