import { kordo } from './kordo';
import type { HostProgram } from './program';

export const programs: HostProgram[] = [kordo];
