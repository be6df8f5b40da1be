import type { CreateProduct } from '../src/core/types/products';
import type { Chance } from './chance';

/* What a bodega that has everything sells: every kind by every maker in every size. */

export const CATEGORIES = [
  'Abarrotes',
  'Lácteos',
  'Bebidas',
  'Golosinas',
  'Panadería',
  'Limpieza',
  'Cuidado personal',
  'Mascotas',
  'Librería',
  'Ferretería',
];

const KINDS = [
  ...['Arroz extra', 'Azúcar rubia', 'Aceite vegetal', 'Fideo tallarín', 'Atún en trozos', 'Sal de mesa'],
  ...['Leche evaporada', 'Leche fresca', 'Yogur de fresa', 'Queso fresco', 'Mantequilla', 'Manjar blanco'],
  ...['Gaseosa negra', 'Gaseosa amarilla', 'Agua sin gas', 'Jugo de durazno', 'Cerveza rubia', 'Té helado'],
  ...['Galleta de vainilla', 'Galleta de soda', 'Chocolate con leche', 'Caramelo de limón', 'Chicle de menta'],
  ...['Pan de molde', 'Panetón', 'Bizcocho', 'Tostada integral', 'Queque de naranja', 'Detergente en polvo'],
  ...['Lejía', 'Lavavajilla', 'Suavizante', 'Papel higiénico', 'Jabón de tocador', 'Champú', 'Pasta dental'],
  ...['Desodorante', 'Pañal', 'Alimento para perro', 'Alimento para gato', 'Arena sanitaria', 'Cuaderno rayado'],
  ...['Lapicero azul', 'Cinta adhesiva', 'Plumón grueso', 'Foco', 'Pila alcalina', 'Cinta aislante', 'Candado'],
  ...['Vela', 'Fósforo'],
];

const MAKERS = [
  ...['Aurora', 'Bellavista', 'Chasqui', 'Del Valle', 'El Sauce', 'Flor Andina', 'Gran Puerto', 'Huerta', 'Illari'],
  ...['Jacaranda', 'Killa', 'Las Lomas', 'Misti', 'Nazareno', 'Ollanta', 'Puquio', 'Quebrada', 'Rímac', 'San Blas'],
  ...['Tambo', 'Urpi', 'Vilca', 'Wayra', 'Yunza', 'Zarzal', 'Amancay', 'Buen Año', 'Ccori', 'Don Lucho', 'Esmeralda'],
  ...['Ferrol', 'Golondrina', 'Hatun', 'Inti Sol', 'Jirón', 'Kantuta', 'Luna Llena', 'Marañón', 'Norteño', 'Ocaso'],
];

const SIZES = [
  ...['50 g', '80 g', '100 g', '120 g', '150 g', '170 g', '200 g', '250 g', '300 g', '350 g', '400 g', '450 g'],
  ...['500 g', '600 g', '750 g', '800 g', '900 g', '1 kg', '1.5 kg', '2 kg', '2.5 kg', '3 kg', '4 kg', '5 kg', '10 kg'],
];

type Goods = Omit<CreateProduct, 'actor' | 'terminalId'>;

export const skuOf = (number: number) => `P${String(number).padStart(5, '0')}`;

/** The product of that number; those with low numbers sell best. */
export function goodsOf(number: number, chance: Chance, categoryIds: readonly string[]): Goods {
  const kind = number % KINDS.length;
  const maker = (number * 7 + Math.floor(number / KINDS.length)) % MAKERS.length;
  const size = Math.floor(number / (KINDS.length * MAKERS.length)) % SIZES.length;
  const price = 1 + chance.below(400) / 10;
  const code = String(number).padStart(9, '0');
  return {
    sku: skuOf(number),
    gtin: `775${code}${number % 10}`,
    name: `${KINDS[kind]} ${MAKERS[maker]} ${SIZES[size]}`,
    categoryId: categoryIds[kind % categoryIds.length],
    baseUnitCode: 'unit',
    salePrice: price,
    standardCost: costOf(price),
    presentations: chance.happens(0.2)
      ? [
          {
            unitCode: 'box',
            conversionFactor: 12,
            salePrice: Math.round(price * 110) / 10,
            gtin: `1775${code}${number % 10}`,
          },
        ]
      : [],
  };
}

/** Net: the shop lives on the rest. */
export const costOf = (salePrice: number) => Math.round(salePrice * 60) / 100;

/** How much the few that everybody buys stand out: the first of 50,000 products is in one cart of fourteen. */
const SKEW = 2.5;

/** The number of the product that somebody takes next. */
export const popularNumber = (products: number, chance: Chance) => Math.floor(products * chance.next() ** SKEW);

export const shareOfSales = (number: number, products: number) =>
  ((number + 1) / products) ** (1 / SKEW) - (number / products) ** (1 / SKEW);
