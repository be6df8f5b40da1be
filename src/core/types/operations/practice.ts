import type { Workspace } from '../snapshot';
import type { PackingTable } from './form';

/** The second company in which workers practise. */
export interface PracticeOperations {
  /** Answers false if the choice couldn't be stored. The next start then won't know of it. */
  setWorkspace(workspace: Workspace): boolean;
  /** Answers how many products the practice company has afterwards. */
  resetPractice(): { productos: number };
}

export const practiceOperations: PackingTable<PracticeOperations> = {
  setWorkspace: 'given',
  resetPractice: 'none',
};
