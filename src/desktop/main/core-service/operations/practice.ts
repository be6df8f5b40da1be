import type { Asynchronous } from '../../../../core/types/operations/form';
import type { PracticeOperations } from '../../../../core/types/operations/practice';
import type { CoreService } from '../core-service';
import { ofTerminal } from '../forms';
import { resetPractice, setWorkspace } from '../practice';

export const practice = (service: CoreService): Asynchronous<PracticeOperations> => ({
  setWorkspace: ofTerminal(service, setWorkspace),
  resetPractice: ofTerminal(service, resetPractice),
});
