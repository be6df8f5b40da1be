import { unitLabel } from '../../core/domain/catalogue/unit-catalog';
import type { ReceivedGoods } from '../../core/types/purchases';
import { labelledTracking } from './tracking-text';
import { confirmar } from './usePrompt';

interface PaperLine extends ReceivedGoods {
  productId?: string;
  name: string;
  quantity: number;
  unitCode: string;
  unitCost?: number;
  unitPrice?: number;
}

const told = (lines: readonly PaperLine[]) =>
  JSON.stringify(
    lines.map(({ productId, quantity, unitCode, unitCost, unitPrice, lotCode, expiresAt, serialNumbers }) => [
      ...[productId, quantity, unitCode, unitCost, unitPrice],
      ...[lotCode, expiresAt, serialNumbers],
    ]),
  );

/** With its lot, expiry and serials: whoever saves their own over it would drop these unseen. */
const lineText = ({ name, quantity, unitCode, ...traces }: PaperLine) =>
  [`${name}: ${quantity} ${unitLabel(unitCode)}`, labelledTracking([{ quantity, ...traces }])]
    .filter(Boolean)
    .join(' · ');

export const tellTheSame = (some: readonly PaperLine[], others: readonly PaperLine[]) => told(some) === told(others);

/**
 * Two people can have one paper before them. Its lines are saved whole: who would undo what somebody else has written since
 * decides, and sees it.
 */
export async function mayReplace(opened: readonly PaperLine[], now: readonly PaperLine[], paper: string) {
  if (tellTheSame(opened, now)) return true;
  return confirmar({
    title: `${paper} cambió`,
    message: 'Otra persona guardó cambios mientras trabajabas aquí. Quedó así:',
    items: now.map((line) => ({ texto: lineText(line) })),
    footer: '¿Guardar lo tuyo en su lugar?',
    confirmLabel: 'Guardar lo mío',
    cancelLabel: 'Revisar',
  });
}
