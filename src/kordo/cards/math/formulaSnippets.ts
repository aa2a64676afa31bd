/** What a button shows, and the TeX that it writes. */
export type Snippet = readonly [label: string, tex: string];

/**
 * Spares the tables below from writing out a pair for each plain command. 'α:alpha β:beta' becomes
 * two snippets: label α with the TeX \alpha, and label β with \beta, each followed by a space.
 * That space ends the command's name: with x typed next, the field holds \alpha x, while without
 * it TeX would read one unknown command, \alphax. Snippets with arguments, such as \frac{x}{y},
 * don't fit this form and stand as pairs of their own.
 */
const named = (symbols: string): Snippet[] =>
  symbols.split(' ').map(entry => {
    const [label, name] = entry.split(':');
    return [label, `\\${name} `];
  });

/** By the dialog's tabs. */
export const symbolTabs: { readonly [tab: string]: readonly Snippet[] } = {
  letter: named(
    'α:alpha β:beta γ:gamma δ:delta ε:varepsilon ζ:zeta η:eta θ:theta ι:iota κ:kappa λ:lambda μ:mu ν:nu ξ:xi π:pi ρ:rho σ:sigma τ:tau φ:varphi χ:chi ψ:psi ω:omega Γ:Gamma Δ:Delta Θ:Theta Λ:Lambda Ξ:Xi Π:Pi Σ:Sigma Φ:Phi Ψ:Psi Ω:Omega ∞:infty ∂:partial ∇:nabla ℏ:hbar ∅:varnothing',
  ),
  operator: [
    ...named(
      '±:pm ∓:mp ×:times ÷:div ·:cdot ∗:ast ∘:circ ⊕:oplus ⊗:otimes ∧:land ∨:lor ¬:neg ∩:cap ∪:cup ∖:setminus',
    ),
    ['x/y', '\\frac{x}{y}'],
    ['√x', '\\sqrt{x}'],
    ['ⁿ√x', '\\sqrt[n]{x}'],
    ['xⁿ', 'x^{n}'],
    ['xₙ', 'x_{n}'],
    ['∑', '\\sum_{i=1}^{n} '],
    ['∏', '\\prod_{i=1}^{n} '],
    ['∫', '\\int_{a}^{b} '],
    ['∮', '\\oint '],
    ['lim', '\\lim_{x \\to 0} '],
  ],
  relation: named(
    '≤:le ≥:ge ≠:neq ≈:approx ≡:equiv ∼:sim ≅:cong ∝:propto ≪:ll ≫:gg ∈:in ∉:notin ⊂:subset ⊆:subseteq ⊃:supset ⊇:supseteq ⊥:perp ∥:parallel ∀:forall ∃:exists →:to ⇒:Rightarrow ⇔:Leftrightarrow ↦:mapsto',
  ),
};

/** Whole formulas, by the end of their titles' keys. */
export const sampleFormulas: { readonly [title: string]: string } = {
  simple: 'f(x) = ax^2 + bx + c',
  an_bei_ding_lv: '\\oint_L \\vec{B} \\cdot d\\vec{l} = \\mu_0 \\sum I_i',
  ding_ji_fen: '\\int_a^b f(x)\\,dx = F(b) - F(a)',
  fa_la_di_dcgygs: '\\mathcal{E} = -\\frac{d\\Phi_B}{dt}',
  fu_li_ye_ji_shu:
    'f(x) = \\frac{a_0}{2} + \\sum_{n=1}^{\\infty} \\left( a_n \\cos\\frac{n\\pi x}{L} + b_n \\sin\\frac{n\\pi x}{L} \\right)',
  gao_si_gong_shi:
    '\\iiint_\\Omega \\left( \\frac{\\partial P}{\\partial x} + \\frac{\\partial Q}{\\partial y} + \\frac{\\partial R}{\\partial z} \\right) dv = \\oiint_\\Sigma P\\,dydz + Q\\,dzdx + R\\,dxdy',
  he_de_zhan_kai_shi: '(1+x)^n = 1 + \\frac{nx}{1!} + \\frac{n(n-1)x^2}{2!} + \\cdots',
  jiao_er_ding_lv: 'Q = I^2Rt',
  lv_he_xi_liu_suan: '2Al + 3H_2SO_4 = Al_2(SO_4)_3 + 3H_2\\uparrow',
  lv_he_xi_yan_suan: '2Al + 6HCl = 2AlCl_3 + 3H_2\\uparrow',
  mei_he_xi_liu_suan: 'Mg + H_2SO_4 = MgSO_4 + H_2\\uparrow',
  mei_he_xi_yan_suan_rong_ye: 'Mg + 2HCl = MgCl_2 + H_2\\uparrow',
  ou_la_gong_shi: 'e^{ix} = \\cos x + i\\sin x',
  san_jiao_han_shu_ji_fen: '\\int \\sin^2 x\\,dx = \\frac{x}{2} - \\frac{\\sin 2x}{4} + C',
  san_jiao_heng_deng_shi_1:
    '\\sin\\alpha \\pm \\sin\\beta = 2\\sin\\tfrac{1}{2}(\\alpha \\pm \\beta)\\cos\\tfrac{1}{2}(\\alpha \\mp \\beta)',
  san_jiao_heng_deng_shi_2:
    '\\cos\\alpha + \\cos\\beta = 2\\cos\\tfrac{1}{2}(\\alpha + \\beta)\\cos\\tfrac{1}{2}(\\alpha - \\beta)',
  tai_le_zhan_kai_shi:
    'e^x = 1 + \\frac{x}{1!} + \\frac{x^2}{2!} + \\frac{x^3}{3!} + \\cdots,\\quad -\\infty < x < \\infty',
  tie_he_liu_suan_tong_rong_ye: 'Fe + CuSO_4 = FeSO_4 + Cu',
  tie_he_xi_liu_suan: 'Fe + H_2SO_4 = FeSO_4 + H_2\\uparrow',
  tie_he_xi_yan_suan: 'Fe + 2HCl = FeCl_2 + H_2\\uparrow',
  wan_you_yin_li_shi_neng: 'E_p = -\\frac{GMm}{r}',
  xin_he_xi_liu_suan: 'Zn + H_2SO_4 = ZnSO_4 + H_2\\uparrow',
  xin_he_xi_yan_suan: 'Zn + 2HCl = ZnCl_2 + H_2\\uparrow',
};
