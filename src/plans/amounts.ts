import { locale } from "../foundation/i18n";

// An amount is a whole number of the currency's minor unit: cents for euros, yen for yen.

/** What the plan editor offers. */
export const COMMON_CURRENCIES =
  "EUR USD GBP CHF MXN CAD AUD JPY BRL ARS COP SEK NOK DKK PLN CZK HUF TRY AED MAD THB INR".split(" ");

const CURRENCY_BY_REGION: Record<string, string> = {
  US: "USD",
  GB: "GBP",
  CH: "CHF",
  MX: "MXN",
  CA: "CAD",
  AU: "AUD",
  NZ: "NZD",
  JP: "JPY",
  BR: "BRL",
  AR: "ARS",
  CO: "COP",
  CL: "CLP",
  PE: "PEN",
  SE: "SEK",
  NO: "NOK",
  DK: "DKK",
  PL: "PLN",
  CZ: "CZK",
  HU: "HUF",
  TR: "TRY",
  AE: "AED",
  MA: "MAD",
  TH: "THB",
  IN: "INR",
};

/**
 * By ISO 4217; all others have two. Systems disagree, and change their minds with an update: a stored amount would be
 * worth a hundred times as much on one phone as on another. For the same reason, this list never changes.
 */
const OTHER_DIGITS: Record<number, string> = {
  0: "BIF CLP DJF GNF ISK JPY KMF KRW PYG RWF UGX UYI VND VUV XAF XOF XPF",
  3: "BHD IQD JOD KWD LYD OMR TND",
  4: "CLF UYW",
};
const DIGITS = new Map(
  Object.entries(OTHER_DIGITS).flatMap(([digits, currencies]) =>
    currencies.split(" ").map((currency) => [currency, Number(digits)] as const),
  ),
);

/** How many decimals the currency has. */
export function minorDigits(currency: string): number {
  return DIGITS.get(currency) ?? 2;
}

/** `sign` also marks positive amounts, for what somebody gets back. */
export function formatMoney(amountMinor: number, currency: string, { sign = false } = {}): string {
  // The phone's number formats cannot be trusted with signs, so they only see positive amounts.
  const prefix = amountMinor < 0 ? "-" : sign && amountMinor > 0 ? "+" : "";
  const digits = minorDigits(currency);
  const value = Math.abs(amountMinor) / 10 ** digits;
  const format = currencyFormat(locale(), currency, digits);
  return prefix + (format ? format.format(value) : `${value.toFixed(digits)} ${currency}`);
}

/** What somebody typed as an amount, in any country's way; null for nothing and for zero. */
export function parseMoney(text: string, currency: string): number | null {
  const digits = minorDigits(currency);
  const typed = text.replace(/[^\d.,]/g, "").replace(/[.,]+$/, "");
  // Only the last separator can be a decimal one; with more digits behind it, it parts thousands.
  const afterSeparator = /[.,](\d+)$/.exec(typed)?.[1] ?? "";
  const fraction = afterSeparator.length <= digits ? afterSeparator : "";
  const whole = typed.slice(0, typed.length - fraction.length).replace(/[.,]/g, "");
  const amount = Number(whole + fraction.padEnd(digits, "0"));
  return amount > 0 && Number.isSafeInteger(amount) ? amount : null;
}

/** Nothing, as a field shows how amounts are typed here. */
export function zeroAmount(currency: string): string {
  return (0).toLocaleString(locale(), { minimumFractionDigits: minorDigits(currency) });
}

/** A first guess for a new plan, from the phone's region. */
export function defaultCurrency(tag = phoneTag()): string {
  const region = tag
    .split(/[-_]/)
    .slice(1)
    .find((part) => /^[A-Za-z]{2}$/.test(part));
  return CURRENCY_BY_REGION[region?.toUpperCase() ?? ""] ?? "EUR";
}

export function currencySymbol(currency: string): string {
  const parts = currencyFormat(locale(), currency)?.formatToParts(0);
  return parts?.find(({ type }) => type === "currency")?.value ?? currency;
}

const formats = new Map<string, Intl.NumberFormat | null>();

/** Null for a code that the platform refuses. Kept, since a list shows hundreds of amounts. */
function currencyFormat(tag: string, currency: string, digits?: number): Intl.NumberFormat | null {
  const key = `${tag} ${currency} ${digits}`;
  let format = formats.get(key);
  if (format === undefined) {
    format = createFormat(tag, currency, digits);
    formats.set(key, format);
  }
  return format;
}

function createFormat(tag: string, currency: string, digits?: number): Intl.NumberFormat | null {
  try {
    return new Intl.NumberFormat(tag, {
      style: "currency",
      currency,
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    });
  } catch {
    return null;
  }
}

function phoneTag(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().locale;
  } catch {
    return "en";
  }
}
