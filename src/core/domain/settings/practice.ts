import type { ProductReadModel } from '../../types/products';
import type { Workspace } from '../../types/snapshot';

/** Documents of the practice company carry this series, so nobody takes one for a real one. */
export const PRACTICE_SERIES = '99';
export const CODIGO_ALMACEN_PRACTICA = 'PRACTICA';
/** Units of every product that a trainee finds in stock. */
export const STOCK_INICIAL_PRACTICA = 50;

const MAX_PRODUCTOS = 24;

/** The practice company is a second company in the same store. */
export const tenantForWorkspace = (tenantId: string, workspace: Workspace) =>
  workspace === 'practice' ? `${tenantId}-practica` : tenantId;

export const workspaceDisplayName = (name: string, workspace: Workspace) =>
  workspace === 'practice' ? `${name} (Práctica)` : name;

export const nombreAlmacenPractica = (name?: string | null) =>
  name?.trim() ? `${name.trim()} (práctica)` : 'Almacén de práctica';

/** The price of one unit; the first presentation's price if none is a single unit. */
export function precioDe({ presentations }: Pick<ProductReadModel, 'presentations'>) {
  const unit = presentations.find(({ conversionFactor }) => conversionFactor === 1) ?? presentations.at(0);
  return unit?.salePrice ?? 0;
}

/** The products to practise with. Those that the shop has in stock come first. */
export function elegirProductosParaPracticar<
  Product extends Pick<ProductReadModel, 'productId' | 'active' | 'presentations'>,
>(products: readonly Product[], hasStock: (productId: string) => boolean, max = MAX_PRODUCTOS) {
  const sellable = products.filter((product) => product.active && precioDe(product) > 0);
  const stocked = sellable.filter(({ productId }) => hasStock(productId));
  const others = sellable.filter(({ productId }) => !hasStock(productId));
  return [...stocked, ...others].slice(0, max);
}

export interface ProductoDeArranque {
  categoria: string;
  nombre: string;
  unidad: string;
  precio: number;
  costo: number;
}

const producto = (categoria: string, nombre: string, unidad: string, precio: number, costo: number) => ({
  categoria,
  nombre,
  unidad,
  precio,
  costo,
});

/** What a business without products of its own practises with. */
export const CATALOGO_DE_ARRANQUE: readonly ProductoDeArranque[] = [
  producto('Bebidas', 'Agua sin gas 625 ml', 'bottle', 1.5, 1),
  producto('Bebidas', 'Gaseosa cola 500 ml', 'bottle', 2.5, 1.8),
  producto('Bebidas', 'Gaseosa amarilla 1.5 L', 'bottle', 6.5, 5.1),
  producto('Bebidas', 'Jugo de naranja 1 L', 'bottle', 5.5, 4.2),
  producto('Bebidas', 'Bebida energizante 250 ml', 'can', 4.5, 3.4),
  producto('Abarrotes', 'Arroz extra 1 kg', 'bag', 4.8, 3.9),
  producto('Abarrotes', 'Azúcar rubia 1 kg', 'bag', 4.2, 3.5),
  producto('Abarrotes', 'Aceite vegetal 900 ml', 'bottle', 10.5, 8.6),
  producto('Abarrotes', 'Fideos tallarín 500 g', 'bag', 3.2, 2.5),
  producto('Abarrotes', 'Leche evaporada 400 g', 'can', 4.6, 3.8),
  producto('Abarrotes', 'Sal de mesa 1 kg', 'bag', 2, 1.4),
  producto('Abarrotes', 'Lenteja 500 g', 'bag', 4.9, 3.7),
  producto('Golosinas', 'Galleta de vainilla 40 g', 'unit', 1, 0.65),
  producto('Golosinas', 'Chocolate con leche 30 g', 'unit', 2, 1.4),
  producto('Golosinas', 'Caramelo de limón x 10', 'unit', 1.2, 0.8),
  producto('Golosinas', 'Papas fritas 42 g', 'unit', 2.2, 1.6),
  producto('Limpieza', 'Jabón de tocador 120 g', 'unit', 3, 2.2),
  producto('Limpieza', 'Lejía 1 L', 'bottle', 3.8, 2.7),
  producto('Limpieza', 'Lavavajilla líquido 500 ml', 'bottle', 6.9, 5.2),
  producto('Limpieza', 'Papel higiénico x 4', 'pack', 5.9, 4.5),
];
