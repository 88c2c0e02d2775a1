/**
 * Supplies the Markdown note that the rich text page starts from. String.raw keeps the backslashes
 * of the formulas as typed, where a plain template would read them as escapes. Backticks come in
 * through substitutions, since a bare one would end the template.
 */
const PIXELS =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/** Every block and inline kind, and what a note from a stranger might try. */
export const SAMPLE_NOTE = String.raw`# 一级标题
**重点：**内容、*斜体*、~~删除~~、${"`code`"}、[官网](https://example.com/a)、[陷阱](javascript:alert(1))，句中的![插图](a.png)。
第二行花了 $5 到 $10。

##### 五级标题
行内公式 $e^{i\pi}+1=0$ 与 **加粗的 $\frac{a}{b}$**，写坏的 $\frac{1}{$ 照原样显示。

$$
f(x)=\begin{cases}\sqrt{x^2+1}&x<0\\\int_0^x t\,dt&\text{其他 a<b}\end{cases}\quad\left[\begin{array}{c|c}1&2\\\hline 3&\color{red}{4}\end{array}\right]
$$

- [ ] 设计
- [x] 调研
  - [ ] 访谈，这一条写得很长，用来看折行之后的文字是否与第一行对齐
- 普通条目
  > 条目里的引用

7. 第七
8. 第八

> 引用里的 **重点**

---

${"```"}ts
const 很长的一行 = ["never", "wraps", "but", "scrolls", "sideways", "instead"];
${"```"}

| 名称 | 公式 | 说明 |
|---|:-:|--:|
| 勾股 | $a^2+b^2=c^2$ | 这一格的文字比两百像素更宽，所以会折行 |
| Area | $\pi r^2$ | 12 |

![色块](data:image/png;base64,${PIXELS})

![私有文件](file:///data/data/secret.png)
`;
