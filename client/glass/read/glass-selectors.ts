// Which elements are glass: those that some style rule of the page gives a backdrop filter.

/** `group`: a sheet, or a rule that holds others. */
function* glassRules(group: { readonly cssRules: CSSRuleList }): Generator<string> {
  let rules: CSSRuleList;
  try {
    rules = group.cssRules;
  } catch {
    return; // a sheet of another origin, as a browser extension's
  }
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) {
      const { style, selectorText } = rule;
      const filter =
        style.getPropertyValue('backdrop-filter') ||
        style.getPropertyValue('-webkit-backdrop-filter');
      if (filter && filter !== 'none') yield selectorText;
    }
    if (rule instanceof CSSImportRule && rule.styleSheet) yield* glassRules(rule.styleSheet);
    else if ('cssRules' in rule) yield* glassRules(rule as CSSGroupingRule);
  }
}

function canQuery(selector: string): boolean {
  try {
    document.querySelector(selector);
    return true;
  } catch {
    return false;
  }
}

/** One selector for all of them; it may match more than what is glass just now. */
export function glassSelector(sheets: Iterable<CSSStyleSheet>): string {
  const selectors = new Set<string>();
  for (const sheet of sheets) for (const selector of glassRules(sheet)) selectors.add(selector);
  return [...selectors].filter(canQuery).join();
}
