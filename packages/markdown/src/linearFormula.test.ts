/*
 * Pins how a formula reads as one line of plain text. Parentheses appear where flattening would
 * change the meaning: \frac{a}{b}c becomes (a/b)c, since a/bc could put c in the denominator.
 * Scripts without a raised or lowered character fall back to ^ and _.
 */
import { expect, test } from "vitest";
import { linearFormula } from "./linearFormula";

const tex = String.raw;

test.each([
  [tex`E=mc^2`, "E = mc²"],
  [tex`1\frac{1}{2}+2\frac{3}{11}`, "1½+2³⁄₁₁"],
  [tex`\overline{A}+B=\overline{A+B}`, "A̅+B = overline(A+B)"],
  [tex`\binom{n}{k}`, "C(n, k)"],
  [tex`\frac{a}{b}c`, "(a/b)c"],
  [tex`\frac{a}{bc}\div\frac{\frac12}{3}`, "(a/(bc))÷((1/2)/3)"],
  [tex`x=\frac{-b\pm\sqrt{b^2-4ac}}{2a}`, "x = (−b±√(b²−4ac))/(2a)"],
  [tex`\frac{(a)(b)}{(c+d)}`, "((a)(b))/(c+d)"],
  [tex`\sqrt2x+\sqrt[3]{x+1}`, "(√2)x+(x+1)^(1/3)"],
  [tex`x^ab+x^{ab}+{x^2}^3+\frac12^2`, "x^a b+x^(ab)+(x²)³+(1/2)²"],
  [tex`\left(\frac ab\right)^2+x_1^2+x_i^2+f'(x)`, "(a/b)²+x₁²+x_i^2+f′(x)"],
  [tex`\sum_{i=1}^n i`, "∑_(i=1)^n i"],
  [tex`\lim_{x\to0}\frac{\sin x}{x}`, "lim_(x→0) ((sin x)/x)"],
  [tex`\vec v\in\mathbb{R}^3`, "vec(v) ∈ ℝ³"],
  [tex`\begin{pmatrix}1&2\\3&4\end{pmatrix}`, "(1, 2; 3, 4)"],
  [tex`\begin{cases}x,&x>0\\0,&\text{其他}\end{cases}`, "{x, x > 0; 0, 其他}"],
  [tex`\begin{aligned}a&=b\\&=c\end{aligned}`, "a = b; = c"],
  [tex`\cancel{x}y\not=z`, "cancel(x)y ≠ z"],
  [tex`\sideset{_a}{^b}\sum`, undefined],
  [tex`\frac{1}{`, undefined],
])("%s reads %s", (source, line) => {
  // Sources that cannot be written this way, or are malformed, give undefined rather than a
  // partial line.
  expect(linearFormula(source)).toBe(line);
});
