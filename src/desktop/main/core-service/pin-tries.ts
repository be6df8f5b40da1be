import { failureText } from './failure-text';

const FREE_TRIES = 5;
const WAIT_SECONDS = 5;

/**
 * Somebody who may try one PIN after the other finds one of four digits within minutes. So after some wrong PINs in a
 * row every further try for that worker has to wait, until the right PIN is entered. Nobody is locked out: a worker
 * with the right PIN has to wait too, but gets in.
 */
export class PinTries {
  private readonly refused = new Map<string, number>();
  private readonly last = new Map<string, Promise<unknown>>();

  /** Checks a worker's PIN after the check before it has ended. `look` must throw if the PIN is wrong. */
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
