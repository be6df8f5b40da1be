import { unitLabel } from '../../../core/domain/catalogue/unit-catalog';
import type { ReceivedGoods } from '../../../core/types/purchases';
import { confirmar } from '../../composables/usePrompt';

interface DraftLine extends ReceivedGoods {
  productId: string;
  name: string;
  quantity: number;
  unitCode: string;
  unitCost: number;
}

const told = (lines: readonly DraftLine[]) =>
  JSON.stringify(
    lines.map(({ productId, quantity, unitCode, unitCost, lotCode, expiresAt, serialNumbers }) => [
      ...[productId, quantity, unitCode, unitCost],
      ...[lotCode, expiresAt, serialNumbers],
    ]),
  );

/**
 * Two people can have one draft before them. Its lines are saved whole: who would undo what somebody else has written since
 * decides, and sees it.
 */
export async function mayReplaceDraft(opened: readonly DraftLine[], now: readonly DraftLine[]) {
  if (told(opened) === told(now)) return true;
  return confirmar({
    title: 'Este borrador cambió',
    message: 'Otra persona lo guardó mientras lo tenías abierto. Quedó así:',
    items: now.map(({ name, quantity, unitCode }) => ({ texto: `${name}: ${quantity} ${unitLabel(unitCode)}` })),
    footer: '¿Guardar lo tuyo en su lugar?',
    confirmLabel: 'Guardar lo mío',
    cancelLabel: 'Revisar',
  });
}
