/** Where keys write, and are nobody's shortcuts. Sliders and switches take a few keys alone. */
export const TEXT_FIELDS =
  'textarea, select, input:not([type=range], [type=checkbox], [type=radio])';
