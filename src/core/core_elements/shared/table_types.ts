/** The types whose elements only tables hold. */
export const PSEUDO_TABLE_ELEMENTS = ['TableMainAxis', 'TableCrossAxis', 'TableCell'];
