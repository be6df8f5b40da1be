import { DomainError } from '../../../core/domain/domain-error';
import type { CoreOperations } from '../../../core/types/operations';
import { OPERATIONS, type OperationName, unpack } from '../../../core/types/operations';
import type { DesktopShell } from '../../shell/desktop-shell';
import type { PackedAnswer } from '../../shell/packed-answer';
import { checkedRequest } from './checked-request';
import { failureText } from './failure-text';
import type { HeavyOperation } from './forms';

/** Answers that were prepared before the window asked. Undefined means that the operation itself has to be called. */
type PreparedAnswers = { [Name in OperationName]?: (...args: unknown[]) => Promise<PackedAnswer | undefined> };

/**
 * Creates a channel for every operation of the core. The window gets only the text of an error, so the error's code is
 * put in front of it.
 */
export function registerCoreIpc(
  shell: Pick<DesktopShell, 'handle'>,
  operations: CoreOperations,
  prepared: PreparedAnswers = {},
) {
  for (const name of Object.keys(OPERATIONS) as OperationName[]) {
    const operation = operations[name] as Partial<HeavyOperation<unknown[], unknown>> &
      ((...args: unknown[]) => Promise<unknown>);
    const answer = operation.packed ?? operation;
    shell.handle(`core:${name}`, async (payload) => {
      try {
        const args = checkedRequest(name, unpack(OPERATIONS[name], payload));
        return (await prepared[name]?.(...args)) ?? (await answer(...args));
      } catch (error) {
        throw withCodeInMessage(error);
      }
    });
  }
}

function withCodeInMessage(error: unknown) {
  const text = failureText(error);
  // The database has codes of its own, which no screen knows.
  const code = error instanceof DomainError && error.code;
  return new Error(code ? `[[${code}]] ${text}` : text);
}
