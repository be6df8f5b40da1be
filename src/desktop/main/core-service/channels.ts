import type { CoreOperations } from '../../../core/types/operations';
import { OPERATIONS, type OperationName, unpack } from '../../../core/types/operations';
import type { DesktopShell } from '../../shell/desktop-shell';
import { checkedRequest } from './checked-request';

/** Binds a channel to every operation of the core; a failure's code travels in front of its message. */
export function registerCoreIpc(shell: Pick<DesktopShell, 'handle'>, operations: CoreOperations) {
  for (const name of Object.keys(OPERATIONS) as OperationName[]) {
    const operation = operations[name] as (...args: unknown[]) => Promise<unknown>;
    shell.handle(`core:${name}`, async (payload) => {
      try {
        return await operation(...checkedRequest(name, unpack(OPERATIONS[name], payload)));
      } catch (error) {
        throw withCodeInMessage(error);
      }
    });
  }
}

function withCodeInMessage(error: unknown) {
  if (error instanceof Error && 'code' in error && typeof error.code === 'string' && error.code) {
    return new Error(`[[${error.code}]] ${error.message}`);
  }
  return error;
}
