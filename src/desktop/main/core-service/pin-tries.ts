import { failureText } from './failure-text';

const FREE_TRIES = 5;
const WAIT_SECONDS = 5;

/**
 * A PIN of four digits is found in minutes by whoever may try one after the other. So after some refusals in a row each
 * further try waits, until the worker's right PIN comes. Nobody is shut out: who has it waits as long, and gets in.
 */
export class PinTries {
  private readonly refused = new Map<string, number>();
  private readonly last = new Map<string, Promise<unknown>>();

  /** Looks at a worker's PIN when the one before has been looked at; `look` fails unless it is right. */
  inTurn<Answer>(cashierId: string, look: () => Promise<Answer>): Promise<Answer> {
    const before = this.last.get(cashierId) ?? Promise.resolve();
    const answer = before.then(() => this.take(cashierId, look));
    this.last.set(
      cashierId,
      answer.catch(() => undefined),
    );
    return answer;
  }

  private async take<Answer>(cashierId: string, look: () => Promise<Answer>) {
    const refused = this.refused.get(cashierId) ?? 0;
    if (refused >= FREE_TRIES) await new Promise((resolve) => setTimeout(resolve, WAIT_SECONDS * 1000));
    try {
      const answer = await look();
      this.refused.delete(cashierId);
      return answer;
    } catch (error) {
      this.refused.set(cashierId, refused + 1);
      if (refused + 1 < FREE_TRIES) throw error;
      const next = `Van varios intentos seguidos: el próximo PIN se revisa después de ${WAIT_SECONDS} segundos.`;
      throw new Error(`${failureText(error)} ${next}`);
    }
  }
}
